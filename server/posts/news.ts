import type { PostDescription } from './postDescription.ts'

export const newsSorts = {
  lastAction: 'lastAction DESC',
  createTime: 'createTime DESC',
  createTimeDesc: 'createTime DESC',
  /** Sorts the unread posts among themselves, and then the read ones. */
  unreadFirst: 'lastAction DESC',
}

export const news: PostDescription = {
  kind: 'news',
  sorts: newsSorts,
  role: ({ userID, roles, firstReadTime }) => ({
    objType: 'projectUser',
    objID: userID,
    roles: roles.join(' '),
    firstReadTime,
  }),
}
