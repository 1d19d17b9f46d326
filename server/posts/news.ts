import type { PostDescription } from './postDescription.ts'

export const newsSorts = {
  lastAction: 'lastAction DESC',
  createTime: 'createTime DESC',
  createTimeDesc: 'createTime DESC',
  unreadFirst: `EXISTS (SELECT 1 FROM entryReaders
      WHERE entryReaders.kind = posts.kind AND entryID = posts.ID AND userID = $reader AND readTime) , lastAction DESC`,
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
