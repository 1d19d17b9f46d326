import type { DraftMissing, SentDraft } from '../../../api/entries/templates.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { invalidateClientCacheOf } from '../../core/org/directory.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { editVersion } from '../editing/edits.ts'
import { findTemplate, type TemplateRow } from './records.ts'
import { contentOf } from './save.ts'

/** Whether the draft was changed after this device has saved it. */
export function isChangedElsewhere(
  db: Database,
  { kind, entryID }: Pick<TemplateRow, 'kind' | 'entryID'>,
  { draftVersion = Number.MAX_SAFE_INTEGER, draftKey }: SentDraft,
) {
  const ownKey = typeof draftKey === 'string' ? draftKey : ''
  return editVersion(db, { kind, ID: entryID }, ownKey) > Number(draftVersion)
}

/**
 * Deletes the draft of an entry that is being sent, so that nobody sends it twice. If another device has changed the
 * draft meanwhile, it stays. Call this when saving the form of an entry, at the end of the transaction.
 */
export function endDraft(request: FastifyRequest, isNew: boolean) {
  const { db } = request.server
  const { userID } = sessionOf(request)
  const sent = request.body as SentDraft
  if (!sent.draftID) return
  const draft = findTemplate(db, userID, Number(sent.draftID))
  if (!draft?.isDraft) {
    // An existing entry can be sent without its draft, since `recordEdit()` detects conflicts with earlier changes.
    if (!isNew) return
    const reason: Partial<DraftMissing> = { isDraftGone: true }
    throw new HttpError(409, 'This draft was sent or deleted on another device.', reason)
  }
  if (isChangedElsewhere(db, draft, sent)) return
  contentOf(draft.kind).remove(db, draft.entryID)
  invalidateClientCacheOf(db, ['drafts'], userID)
}
