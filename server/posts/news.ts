import type { PostDescription } from './postDescription.ts'

export const newsSorts = {
  lastAction: 'lastAction DESC',
  createTime: 'createTime DESC',
  createTimeDesc: 'createTime DESC',
  /** Within the unread ones, and within the others. */
  unreadFirst: 'lastAction DESC',
}

export const news: PostDescription = {
  kind: 'news',
  sorts: newsSorts,
  role: ({ userID, words, firstReadTime }) => ({
    objType: 'projectUser',
    objID: userID,
    roles: words.join(' '),
    firstReadTime,
  }),
}
