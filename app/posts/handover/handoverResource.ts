import type { useEntry } from '@/entries/useEntry.ts'
import type { PostAnswer, PostKind } from '@api/posts/posts.ts'

/** A handover, as loaded by `useEntry`. */
export type HandoverResource = ReturnType<typeof useEntry<PostAnswer, PostKind>>
