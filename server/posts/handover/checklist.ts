import type { Checklist, QuestResponse } from '../../../api/tasks/checklists.ts'
import { attachedChecklist, readChecklist } from '../../checklists/checklists.ts'
import type { ChecklistHost } from '../../checklists/host.ts'
import { withReplacedMachines } from '../../checklists/meters.ts'
import { loadAnswers, toAnswerRecords } from '../../checklists/responses.ts'
import type { Database } from '../../core/data/database.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import type { EntryRef } from '../../entries/entry.ts'
import { requireEntry } from '../../entries/requireEntry.ts'
import { createFollowUpLoader } from '../../tasks/reading/linkedEntries.ts'
import { recipientsOf } from '../records.ts'

/** The recipients share one set of answers. */
const mode = 'cooperative'

/** The checklists of handovers. They are created with the handover, and can't be edited. */
export const handoverChecklists: ChecklistHost = {
  base: 'handover/checklists',

  use(request, { handoverID }) {
    const { db } = request.server
    const { userID } = sessionOf(request)
    const entry = requireEntry(request, { kind: 'handover', ID: Number(handoverID ?? 0), dayID: 0 })
    const { kind, ID, dayID, quorlID } = entry
    return {
      kind,
      ID,
      dayID,
      quorlID,
      mode,
      checklistID: attachedChecklist(db, entry),
      recipients: recipientsOf(db, entry),
      isManager: entry.rights(userID).close,
      showFollowUp: createFollowUpLoader(db, userID),
    }
  },

  requireEdit() {
    throw new HttpError(403, 'The checklist of a handover can’t be changed')
  },
  isUsedElsewhere: () => true,
  isChecklistOf: () => false,
}

/** Returns the checklist of a handover with its answers, or undefined if there is none. */
export function answeredChecklist(
  db: Database,
  entryRef: EntryRef,
  readerID: number,
): (Checklist & { responses: QuestResponse[] }) | undefined {
  const checklistID = attachedChecklist(db, entryRef)
  const checklist = checklistID && readChecklist(db, checklistID)
  if (!checklist) return undefined
  const answers = loadAnswers(db, entryRef)
  const responses = toAnswerRecords(db, entryRef, answers, createFollowUpLoader(db, readerID))
  return { ...withReplacedMachines(db, checklist, answers), mode, responses }
}
