import type { DraftGone, SentDraft } from '../../../api/templates.ts'
import type { FastifyRequest } from 'fastify'
import { nameStaleFor } from '../../core/house/directory.ts'
import { sessionOf } from '../../core/requests/access.ts'
import { Refusal } from '../../core/requests/refusal.ts'
import { editVersion } from '../edits.ts'
import { findTemplate } from './records.ts'
import { contentOf } from './save.ts'

/**
 * To be called by whatever saves the form of an entry, at the end of its transaction: the draft of what is sent goes with
 * it, so that nobody sends it twice. One that was changed on another device meanwhile stays.
 */
export function endDraft(request: FastifyRequest, isNew: boolean) {
  const { db } = request.server
  const { userID } = sessionOf(request)
  const { draftID, draftVersion = Number.MAX_SAFE_INTEGER, draftKey } = request.body as SentDraft
  if (!draftID) return
  const draft = findTemplate(db, userID, Number(draftID))
  if (!draft?.isDraft) {
    // What changes an entry meets there what was sent before.
    if (!isNew) return
    const gone: Partial<DraftGone> = { isDraftGone: true }
    throw new Refusal(409, 'This draft was sent or deleted on another device.', gone)
  }
  const ownKey = typeof draftKey === 'string' ? draftKey : ''
  if (editVersion(db, { kind: draft.kind, ID: draft.entryID }, ownKey) > Number(draftVersion)) return
  contentOf(draft.kind).remove(db, draft.entryID)
  nameStaleFor(db, ['drafts'], userID)
}
