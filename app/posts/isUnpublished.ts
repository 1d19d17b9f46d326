import type { PostRecord } from '@api/posts/posts.ts'

/**
 * Whether a post hasn't been published yet. The server sets `isPlanned`. The clock of this device may be slow, so it
 * can only end this state, not start it.
 */
export const isUnpublished = ({ isPlanned, createTime }: PostRecord, now: number) =>
  !!isPlanned && createTime * 1000 > now
