import { notifications } from '@/core/notices/notifications.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { readListsAgain } from '@/ui/list/listMemory.ts'
import type { Answer, Id } from '@api/common.ts'
import { wordsOfPost, type PostAnswer, type PostKind, type PostRecord } from '@api/posts/posts.ts'

/** As it is now. What a form begins with goes back to the server, so it must not be what a screen remembers. */
export async function readPost(kind: PostKind, ID: Id): Promise<PostRecord> {
  const answer = await ajax(`${wordsOfPost(kind).path}.json/${ID}`, { params: { background: true } }).get<PostAnswer>()
  return answer[kind]!
}

/** What somebody makes of posts for herself. */
export type PostMark = 'markUnread' | 'archive' | 'unarchive'

const markPath = (kind: PostKind, mark: PostMark, { ID }: PostRecord) => `${wordsOfPost(kind).path}/${mark}/${ID}`

/** It now stands in another list, and what she has put away goes from her bell. */
async function moved(request: PromiseLike<Answer>) {
  await request
  readListsAgain()
  void notifications.load(true)
}

export const markPost = (kind: PostKind, mark: PostMark, post: PostRecord) =>
  moved(ajax(markPath(kind, mark, post)).changeByGet<Answer>())

export const markPosts = (kind: PostKind, mark: PostMark, posts: PostRecord[]) =>
  moved(ajax(markPath(kind, mark, posts[0]!)).change<Answer>({ [`${kind}List`]: posts.map(({ ID }) => ID) }))

export const deletePost = (kind: PostKind, { ID }: PostRecord) =>
  ajax(`${wordsOfPost(kind).path}/delete/${ID}`).changeByGet<Answer>()

/** Says what is wanted: the screen may not know what she made of it on another device. */
export const like = (kind: PostKind, { ID }: PostRecord, likes: boolean) =>
  ajax(`${wordsOfPost(kind).path}/like`, { params: { [`${kind}ID`]: ID, likes } }).changeByGet<Answer>()

export const remindReaders = (kind: PostKind, { ID }: PostRecord, unreadID: Id[]) =>
  ajax(`${wordsOfPost(kind).path}/remind/${ID}/`).post<Answer>({ unreadID })
