import type { ChecklistSubject } from '../../../api/tasks/checklists.ts'
import type { ChecklistHost } from '../../checklists/host.ts'
import type { Database } from '../../core/data/database.ts'
import { requireRight } from '../../core/org/rights.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { createFollowUpLoader } from '../../tasks/reading/linkedEntries.ts'
import { todayIn } from '../works/days.ts'
import { assigneeAt } from '../works/assignWork.ts'
import { openAvailableWork, workRightsOn } from '../works/openWork.ts'
import { entriesOf, labelsOf } from '../works/records.ts'
import { applyStep } from './applyStep.ts'
import { findUnit, findWork, worksInRoom, type WorkRow } from '../works/rows.ts'
import { isStarted, isToDo } from '../../../api/operations/works/steps.ts'
import { findWorkAsLeft, isMissed } from './stepConflicts.ts'

/** Whether the same work has already begun today. Answers to the work of an earlier day then only complete that one. */
const isNextBegun = (db: Database, { quorlID, unitID, routineID, roomTypeID }: WorkRow) =>
  worksInRoom(db, unitID, todayIn(db, quorlID)).some(
    work => work.routineID === routineID && work.roomTypeID === roomTypeID && isStarted(work.status),
  )

/**
 * Whether an answer that was given at this time starts the work. A photo may take long to upload: if the work has been
 * paused or sent back since, the answer doesn't start it again.
 */
function startsWork(db: Database, work: WorkRow, answerTime: number): boolean {
  if (answerTime < (work.since ?? 0)) return false
  if (isToDo(work.status) || work.status === 'paused') return true
  return isMissed(work) && !isNextBegun(db, work)
}

/** The checklists of rooms and machines. Each condition and each label of a work has its own. */
export const workChecklists: ChecklistHost = {
  base: 'housekeeping/checklists',

  use(request, { workGroupID, workID: entryID, labelID }: ChecklistSubject, answerTime) {
    const { db } = request.server
    const { userID } = sessionOf(request)
    const work = openAvailableWork(request, String(workGroupID ?? 0), answerTime)
    const rights = workRightsOn(db, work, userID)
    // A late answer still counts if the work was reassigned since.
    const isLateAnswer = answerTime !== undefined && !rights.set
    const asLeft = isLateAnswer
      ? findWorkAsLeft(db, { work, mayWork: false }, { step: 'in_progress', userID, time: answerTime })
      : undefined
    const mayStart = rights.set || asLeft !== undefined

    const entry = entriesOf(db, [work.ID]).find(({ ID }) => ID === Number(entryID))
    if (!entry) throw new HttpError(409, 'This checklist has changed in the meantime')
    const label = labelID ? labelsOf(db, [entry]).find(workLabel => workLabel.labelID === Number(labelID)) : undefined
    const checklistID = labelID ? label?.checklistID : entry.checklistID
    const unit = findUnit(db, work.unitID)!

    // If the work is unassigned, the user who answers is its recipient.
    const assigneeID = (asLeft ?? work).userID ?? (rights.change ? userID : undefined)
    // If it was reassigned since the answer, its previous assignee is one, too.
    const previousAssigneeID = answerTime ? assigneeAt(db, work.ID, answerTime) : undefined
    const recipients = [assigneeID, previousAssigneeID].filter(ID => ID !== undefined)
    return {
      kind: 'workGroup',
      ID: work.ID,
      dayID: entry.ID,
      quorlID: work.quorlID,
      checklistID: checklistID ?? null,
      mode: 'alone',
      isForOneDate: true,
      recipients,
      isManager: rights.manage,
      assetID: unit.type === 'asset' ? unit.objID : undefined,
      showFollowUp: createFollowUpLoader(db, userID),
      answered(_recipientID, isComplete, time) {
        // Load the current status: if one tap answers several items, the first answer has already started the work.
        const currentWork = findWork(db, work.ID)!
        const isStarting = mayStart && startsWork(db, currentWork, time)
        if (isStarting) applyStep(db, currentWork, 'in_progress', userID, { time })
        if (isComplete) return { info: 'checklistCompleted' as const }
        return isStarting ? { info: 'taskStateChanged' as const } : {}
      },
    }
  },

  /** Users who may edit labels may edit the labels' checklists. */
  requireEdit(request, { quorlID, basicSettingsType }) {
    return requireRight(request, quorlID ?? 0, basicSettingsType === 'ppm' ? 'ppm' : 'housekeeping', 'administrate')
  },
  isUsedElsewhere: (db, checklistID) =>
    !!db.get(
      `SELECT 1 WHERE EXISTS (SELECT 1 FROM workEntries WHERE checklistID = ?1)
         OR EXISTS (SELECT 1 FROM labelsOfEntries WHERE checklistID = ?1)`,
      checklistID,
    ),
  isChecklistOf: () => false,
}
