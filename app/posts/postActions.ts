import { notifications } from '@/core/notifications/notifications.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { invalidateLists } from '@/ui/list/listMemory.ts'
import type { Answer, Id } from '@api/common.ts'
import { postFormatOf, type PostAnswer, type PostKind, type PostRecord } from '@api/posts/posts.ts'

/** Loads a post without using the cache. Forms send all their values back, so they must not begin with old ones. */
export async function loadPost(kind: PostKind, ID: Id): Promise<PostRecord> {
  const response = await ajax(`${postFormatOf(kind).path}.json/${ID}`, {
    params: { background: true },
  }).get<PostAnswer>()
  return response[kind]!
}

/** Changes that only concern the user's own view of a post. */
export type PostMark = 'markUnread' | 'archive' | 'unarchive'

const markPath = (kind: PostKind, mark: PostMark, { ID }: PostRecord) => `${postFormatOf(kind).path}/${mark}/${ID}`

/**
 * Waits for a request that moves posts to another list. Then refreshes all lists, and the notifications, since they
 * don't include archived posts.
 */
async function refreshAfter(request: PromiseLike<Answer>) {
  await request
  invalidateLists()
  void notifications.loadAll()
}

export const markPost = (kind: PostKind, mark: PostMark, post: PostRecord) =>
  refreshAfter(ajax(markPath(kind, mark, post)).changeByGet<Answer>())

export const markPosts = (kind: PostKind, mark: PostMark, posts: PostRecord[]) =>
  refreshAfter(ajax(markPath(kind, mark, posts[0]!)).change<Answer>({ [`${kind}List`]: posts.map(({ ID }) => ID) }))

export const deletePost = (kind: PostKind, { ID }: PostRecord) =>
  ajax(`${postFormatOf(kind).path}/delete/${ID}`).changeByGet<Answer>()

/** Sends the new state instead of toggling it, since it may have changed on another device. */
export const like = (kind: PostKind, { ID }: PostRecord, likes: boolean) =>
  ajax(`${postFormatOf(kind).path}/like`, { params: { [`${kind}ID`]: ID, likes } }).changeByGet<Answer>()

export const remindReaders = (kind: PostKind, { ID }: PostRecord, unreadID: Id[]) =>
  ajax(`${postFormatOf(kind).path}/remind/${ID}/`).post<Answer>({ unreadID })
