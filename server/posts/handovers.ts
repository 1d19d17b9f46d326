import type { PostRecord } from '../../api/posts/posts.ts'
import type { Database } from '../core/data/database.ts'
import type { PdfPart } from '../core/documents/pdf.ts'
import { guestOf, mayChat, messengerInformation, sendToGuest } from './handover/chat.ts'
import { answeredChecklist } from './handover/checklist.ts'
import { jobResults, shownActions } from './handover/jobs.ts'
import type { HandoverOptions } from './handover/partnerConnectors.ts'
import { newsSorts } from './news.ts'
import { checklistTable } from '../tasks/documents/pdfContent.ts'
import type { PostDescription, PrintContext } from './postDescription.ts'
import { optionsOf, type PostRow } from './rows.ts'

/** Returns the type of a handover that came from a guest, or from the system of a partner. */
function sourceOf(post: PostRow): Pick<PostRecord, 'type' | 'apiType'> {
  const { guest, partner } = optionsOf(post) as HandoverOptions
  if (guest) return { type: 'BOT' }
  if (partner) return { type: 'API', apiType: partner.apiType }
  return {}
}

/** Returns the fields that only the record for a single handover has. */
function details(db: Database, post: PostRow, readerID: number): Partial<PostRecord> {
  const checklist = answeredChecklist(db, { kind: 'handover', ID: post.ID, dayID: 0 }, readerID)
  switch (sourceOf(post).type) {
    // From a guest.
    case 'BOT':
      return { checklist, messengerInformation: messengerInformation(db, post) }
    // From the system of a partner.
    case 'API':
      return { checklist, actions: shownActions(post), actionResults: jobResults(db, post.ID) }
    default:
      return { checklist }
  }
}

/** Prints the whole checklist: everyone who may read the handover may also see it. */
function printedParts(
  db: Database,
  post: PostRow,
  { options, texts, formatterFor, readerID }: PrintContext,
): PdfPart[] {
  const checklist = answeredChecklist(db, { kind: 'handover', ID: post.ID, dayID: 0 }, readerID)
  const formatter = formatterFor((checklist?.responses ?? []).map(({ activeUserID }) => activeUserID))
  return checklistTable(checklist, { texts, formatter }, options)
}

export const handovers: PostDescription = {
  kind: 'handover',
  sorts: newsSorts,
  role: ({ userID, roles, firstReadTime }) => ({
    recipientType: 'user',
    recipientID: userID,
    recipientRoles: roles.join(' '),
    readTime: firstReadTime,
  }),
  fields: sourceOf,
  details,
  pdfParts: printedParts,
  chat: { guest: guestOf, mayWrite: mayChat, onMessage: sendToGuest },
}
