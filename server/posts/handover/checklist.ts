import type { Checklist, QuestResponse } from '../../../api/tasks/checklists.ts'
import { hungChecklist, readChecklist } from '../../checklists/checklists.ts'
import type { ChecklistHost } from '../../checklists/host.ts'
import { withHeirs } from '../../checklists/measuring.ts'
import { responsesOf, sentResponses } from '../../checklists/responses.ts'
import type { Database } from '../../core/data/database.ts'
import { sessionOf } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import type { EntryPlace } from '../../entries/entry.ts'
import { openEntry } from '../../entries/openEntry.ts'
import { followUpsFor } from '../../tasks/reading/linked.ts'
import { recipientsOf } from '../records.ts'

/** The recipients share one set of answers. */
const mode = 'cooperative'

/** The checklists of handovers. They are created with the handover, and can't be edited. */
export const handoverChecklists: ChecklistHost = {
  base: 'handover/checklists',

  use(request, { handoverID }) {
    const { db } = request.server
    const { userID } = sessionOf(request)
    const entry = openEntry(request, { kind: 'handover', ID: Number(handoverID ?? 0), dayID: 0 })
    const { kind, ID, dayID, quorlID } = entry
    return {
      kind,
      ID,
      dayID,
      quorlID,
      mode,
      checklistID: hungChecklist(db, entry),
      recipients: recipientsOf(db, entry),
      isManager: entry.rights(userID).close,
      showFollowUp: followUpsFor(db, userID),
    }
  },

  mayEdit() {
    throw new Refusal(403, 'The checklist of a handover stays as it is')
  },
  isUsedBesides: () => true,
  isUsedBy: () => false,
}

/** Returns the checklist with its answers, or undefined if there is none. */
export function answeredChecklist(
  db: Database,
  entryRef: EntryPlace,
  readerID: number,
): (Checklist & { responses: QuestResponse[] }) | undefined {
  const checklistID = hungChecklist(db, entryRef)
  const checklist = checklistID && readChecklist(db, checklistID)
  if (!checklist) return undefined
  const answers = responsesOf(db, entryRef)
  const responses = sentResponses(db, entryRef, answers, followUpsFor(db, readerID))
  return { ...withHeirs(db, checklist, answers), mode, responses }
}
