import { newsSorts } from './news.ts'
import type { PostDescription } from './postDescription.ts'

export const handovers: PostDescription = {
  kind: 'handover',
  sorts: newsSorts,
  role: ({ userID, words, firstReadTime }) => ({
    recipientType: 'user',
    recipientID: userID,
    recipientRoles: words.join(' '),
    readTime: firstReadTime,
  }),
  needsPeople: true,
  needsText: true,
}
