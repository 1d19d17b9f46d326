import type { PostRecord } from '../../api/posts.ts'
import type { Database } from '../core/data/database.ts'
import { guestOf, mayChat, messengerInformation, sendToGuest } from './handover/chat.ts'
import { answeredChecklist } from './handover/checklist.ts'
import { jobResults, shownActions } from './handover/jobs.ts'
import type { HandoverOptions } from './handover/outside.ts'
import { newsSorts } from './news.ts'
import type { PostDescription } from './postDescription.ts'
import { optionsOf, type PostRow } from './rows.ts'

/** Whether it came from a guest, or from a partner's system. */
function sourceOf(post: PostRow): Pick<PostRecord, 'type' | 'apiType'> {
  const { guest, partner } = optionsOf(post) as HandoverOptions
  if (guest) return { type: 'BOT' }
  return partner ? { type: 'API', apiType: partner.apiType } : {}
}

function details(db: Database, post: PostRow, readerID: number): Partial<PostRecord> {
  const { type } = sourceOf(post)
  const checklist = answeredChecklist(db, { kind: 'handover', ID: post.ID, dayID: 0 }, readerID)
  return {
    ...(checklist && { checklist }),
    ...(type === 'BOT' && { messengerInformation: messengerInformation(db, post) }),
    ...(type === 'API' && { actions: shownActions(post), actionResults: jobResults(db, post.ID) }),
  }
}

export const handovers: PostDescription = {
  kind: 'handover',
  sorts: newsSorts,
  role: ({ userID, words, firstReadTime }) => ({
    recipientType: 'user',
    recipientID: userID,
    recipientRoles: words.join(' '),
    readTime: firstReadTime,
  }),
  fields: sourceOf,
  details,
  chat: { guest: guestOf, mayWrite: mayChat, written: sendToGuest },
}
