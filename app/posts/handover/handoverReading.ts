import type { useEntry } from '@/entries/useEntry.ts'
import type { PostAnswer, PostKind } from '@api/posts/posts.ts'

/** A handover on the screen, as `useEntry` reads it. */
export type HandoverReading = ReturnType<typeof useEntry<PostAnswer, PostKind>>
