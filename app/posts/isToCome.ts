import type { PostRecord } from '@api/posts/posts.ts'

/** Whether a post isn't out yet, as the server says. The clock of this device, which may be slow, can only end that. */
export const isToCome = ({ isPlanned, createTime }: PostRecord, now: number) => !!isPlanned && createTime * 1000 > now
