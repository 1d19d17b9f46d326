import type { PostRecord } from '@api/posts/posts.ts'

/**
 * Whether a post hasn't been published yet. The server decides; the clock of this device, which may be slow, only ends
 * this state.
 */
export const isUnpublished = ({ isPlanned, createTime }: PostRecord, now: number) =>
  !!isPlanned && createTime * 1000 > now
