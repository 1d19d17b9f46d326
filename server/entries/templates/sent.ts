import type { DraftGone, SentDraft } from '../../../api/entries/templates.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { nameStaleFor } from '../../core/house/directory.ts'
import { sessionOf } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { editVersion } from '../editing/edits.ts'
import { findTemplate, type TemplateRow } from './records.ts'
import { contentOf } from './save.ts'

/** Whoever has kept a draft last on this device doesn't know what stands in it by now. */
export function isChangedElsewhere(
  db: Database,
  { kind, entryID }: Pick<TemplateRow, 'kind' | 'entryID'>,
  { draftVersion = Number.MAX_SAFE_INTEGER, draftKey }: SentDraft,
) {
  const ownKey = typeof draftKey === 'string' ? draftKey : ''
  return editVersion(db, { kind, ID: entryID }, ownKey) > Number(draftVersion)
}

/**
 * To be called by whatever saves the form of an entry, at the end of its transaction: the draft of what is sent goes with
 * it, so that nobody sends it twice. One that was changed on another device meanwhile stays.
 */
export function endDraft(request: FastifyRequest, isNew: boolean) {
  const { db } = request.server
  const { userID } = sessionOf(request)
  const sent = request.body as SentDraft
  if (!sent.draftID) return
  const draft = findTemplate(db, userID, Number(sent.draftID))
  if (!draft?.isDraft) {
    // What changes an entry meets there what was sent before.
    if (!isNew) return
    const gone: Partial<DraftGone> = { isDraftGone: true }
    throw new Refusal(409, 'This draft was sent or deleted on another device.', gone)
  }
  if (isChangedElsewhere(db, draft, sent)) return
  contentOf(draft.kind).remove(db, draft.entryID)
  nameStaleFor(db, ['drafts'], userID)
}
