import type { PostRecord } from '../../api/posts/posts.ts'
import type { Database } from '../core/data/database.ts'
import type { PdfPart } from '../core/paper/pdf.ts'
import { guestOf, mayChat, messengerInformation, sendToGuest } from './handover/chat.ts'
import { answeredChecklist } from './handover/checklist.ts'
import { jobResults, shownActions } from './handover/jobs.ts'
import type { HandoverOptions } from './handover/outside.ts'
import { newsSorts } from './news.ts'
import { checklistTable } from '../tasks/paper/pdfContent.ts'
import type { PostDescription, PrintedWords } from './postDescription.ts'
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

/** All that is there: whoever may read the handover works through its checklist, or sees how far it is. */
function paper(db: Database, post: PostRow, { options, texts, namesFor, readerID }: PrintedWords): PdfPart[] {
  const checklist = answeredChecklist(db, { kind: 'handover', ID: post.ID, dayID: 0 }, readerID)
  const names = namesFor((checklist?.responses ?? []).map(({ activeUserID }) => activeUserID))
  return checklistTable(checklist, { texts, names }, options)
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
  paper,
  chat: { guest: guestOf, mayWrite: mayChat, written: sendToGuest },
}
