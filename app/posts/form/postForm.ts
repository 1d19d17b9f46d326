import type { TagInputItem } from '@/core/people/recipients.ts'
import type { PostAudience, PostEnd } from '@api/posts/posts.ts'

/** What the form of news, a handover or an idea holds. */
export interface PostForm {
  title: string
  /** Markup. */
  text: string
  public: PostAudience
  recipientList: TagInputItem[]
  /** Groups that may read it besides. */
  additionalReaders: TagInputItem[]
  /** By name. */
  categoryName: string | null
  tags: TagInputItem[]
  recipientEdit: boolean
  /** "publication": it is out already. */
  publishTime: 'now' | 'datetime' | 'publication'
  /** When it comes out, if not at once. In unix seconds, as the others. */
  createTime: number | null
  /** How it goes into the archive by itself. */
  deactivate: PostEnd
  deactivateOn: number | null
  deactivateActivity: number | null
  deactivateDays: number | null
  deactivateHours: number | null
  notifies: boolean
  /** A corrected comma is nobody's news. */
  tellsChange: boolean
}

/** Not for everybody; nobody may have decided yet. */
export const isForSome = (audience: PostAudience) => audience === 0 || audience === 1

/** The same time of day, some days later. */
export function daysFrom(now: Date, days: number, minutes = now.getHours() * 60 + now.getMinutes()): number {
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + days, 0, minutes).getTime() / 1000
}

export const newPostForm = (now = new Date()): PostForm => ({
  title: '',
  text: '',
  public: -1,
  recipientList: [],
  additionalReaders: [],
  categoryName: null,
  tags: [],
  recipientEdit: false,
  publishTime: 'now',
  createTime: daysFrom(now, 1, 9 * 60),
  deactivate: '',
  deactivateOn: daysFrom(now, 3),
  deactivateActivity: 3,
  deactivateDays: 3,
  deactivateHours: 0,
  notifies: true,
  tellsChange: false,
})

/** What stands in fields that don't count, for the moment when somebody chooses them: nobody has written that. */
export function unusedTimes(values: PostForm): Partial<PostForm> {
  const { publishTime, createTime, deactivate } = values
  const { deactivateOn, deactivateActivity, deactivateDays, deactivateHours } = values
  return {
    ...(publishTime !== 'datetime' && { createTime }),
    ...(deactivate !== 'datetime' && { deactivateOn }),
    ...(deactivate !== 'activity' && { deactivateActivity }),
    ...(deactivate !== 'time' && { deactivateDays, deactivateHours }),
  }
}
