import type { TagInputItem } from '@/core/people/recipients.ts'
import type { PostAudience, PostEnd } from '@api/posts/posts.ts'

/** Form values of news, a handover or an idea. */
export interface PostForm {
  title: string
  /** HTML. */
  text: string
  public: PostAudience
  recipientList: TagInputItem[]
  /** Other groups that may read the post. */
  additionalReaders: TagInputItem[]
  categoryName: string | null
  tags: TagInputItem[]
  recipientEdit: boolean
  /** When to publish the post. "publication" means that it has already been published. */
  publishTime: 'now' | 'datetime' | 'publication'
  /** When the post is published, if not immediately. In Unix seconds, like the other times. */
  createTime: number | null
  /** When the post is archived automatically. */
  deactivate: PostEnd
  deactivateOn: number | null
  deactivateActivity: number | null
  deactivateDays: number | null
  deactivateHours: number | null
  notifies: boolean
  /** Whether to notify recipients of the change. Off by default, since correcting a typo needs no notification. */
  tellsChange: boolean
}

/** Whether a post is only for selected recipients. Also false if nothing has been selected yet. */
export const isRestricted = (audience: PostAudience) => audience === 0 || audience === 1

/** Returns the time `days` days from `now` in Unix seconds, by default at the same time of day. */
export function daysLater(now: Date, days: number, minutes = now.getHours() * 60 + now.getMinutes()): number {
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
  createTime: daysLater(now, 1, 9 * 60),
  deactivate: '',
  deactivateOn: daysLater(now, 3),
  deactivateActivity: 3,
  deactivateDays: 3,
  deactivateHours: 0,
  notifies: true,
  tellsChange: false,
})

/** Returns the fields that have no effect at present. They contain suggestions, not input of the user. */
export function unusedFields(values: PostForm): Partial<PostForm> {
  const { publishTime, deactivate } = values
  const unused: Partial<PostForm> = {}
  if (publishTime !== 'datetime') unused.createTime = values.createTime
  if (deactivate !== 'datetime') unused.deactivateOn = values.deactivateOn
  if (deactivate !== 'activity') unused.deactivateActivity = values.deactivateActivity
  if (deactivate !== 'time') {
    unused.deactivateDays = values.deactivateDays
    unused.deactivateHours = values.deactivateHours
  }
  return unused
}
