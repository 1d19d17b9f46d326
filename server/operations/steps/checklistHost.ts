import type { ChecklistSubject } from '../../../api/tasks/checklists.ts'
import type { ChecklistHost } from '../../checklists/host.ts'
import type { Database } from '../../core/data/database.ts'
import { requireRight } from '../../core/house/rights.ts'
import { sessionOf } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { followUpsFor } from '../../tasks/reading/linked.ts'
import { todayIn } from '../works/days.ts'
import { holderAt } from '../works/giveWork.ts'
import { openWanted, rightsOn } from '../works/openWork.ts'
import { entriesOf, labelsOf } from '../works/records.ts'
import { takeStep } from './takeStep.ts'
import { findUnit, findWork, worksInRoom, type WorkRow } from '../works/rows.ts'
import { isBegun, isToDo } from '../../../api/operations/works/steps.ts'
import { asLeft, isMissed } from './visits.ts'

/** Where today's round is in hand or done, the answers to a former one only complete that. */
const isNextBegun = (db: Database, { quorlID, unitID, routineID, roomTypeID }: WorkRow) =>
  worksInRoom(db, unitID, todayIn(db, quorlID)).some(
    one => one.routineID === routineID && one.roomTypeID === roomTypeID && isBegun(one.status),
  )

/** The checklists of rooms and machines: each case and each label of a work has its own. */
export const workChecklists: ChecklistHost = {
  base: 'housekeeping/checklists',

  use(request, { workGroupID, workID, labelID }: ChecklistSubject, answerTime) {
    const { db } = request.server
    const { userID } = sessionOf(request)
    const found = openWanted(request, String(workGroupID ?? 0), answerTime)
    const isLate = answerTime !== undefined && !rightsOn(db, found, userID).set
    const work = isLate ? asLeft(db, found, { step: 'in_progress', userID, time: answerTime }) : found
    const entry = entriesOf(db, [work.ID]).find(({ ID }) => ID === Number(workID))
    if (!entry) throw new Refusal(409, 'This checklist has changed in the meantime')
    const label = labelID ? labelsOf(db, [entry]).find(one => one.labelID === Number(labelID)) : undefined
    const rights = rightsOn(db, work, userID)
    const unit = findUnit(db, work.unitID)!
    const formerID = answerTime && holderAt(db, work.ID, answerTime)
    return {
      kind: 'workGroup',
      ID: work.ID,
      dayID: entry.ID,
      quorlID: work.quorlID,
      checklistID: (labelID ? label?.checklistID : entry.checklistID) ?? null,
      mode: 'alone',
      isOfDay: true,
      // What nobody has is answered by whoever is there.
      recipients: [work.userID ?? (rights.change ? userID : []), formerID || []].flat(),
      isManager: rights.manage,
      ...(unit.type === 'asset' && { assetID: unit.objID }),
      showFollowUp: followUpsFor(db, userID),
      answered(_recipientID, isComplete, time) {
        // One tap may answer several items, and only the first of them begins it.
        const now = findWork(db, work.ID)!
        // A photo may take long to get here: whoever has paused since, or has sent the room back, knows better.
        const isIdle = isToDo(now.status) || now.status === 'paused' || (isMissed(now) && !isNextBegun(db, now))
        const begins = isIdle && time >= (now.since ?? 0) && rights.set
        if (begins) takeStep(db, now, 'in_progress', userID, { time })
        if (isComplete) return { info: 'checklistCompleted' as const }
        return begins ? { info: 'taskStateChanged' as const } : {}
      },
    }
  },

  /** The checklists of labels are kept by those who keep the labels. */
  mayEdit(request, { quorlID, basicSettingsType }) {
    return requireRight(request, quorlID ?? 0, basicSettingsType === 'ppm' ? 'ppm' : 'housekeeping', 'administrate')
  },
  isUsedBesides: (db, checklistID) =>
    !!db.get(
      `SELECT 1 WHERE EXISTS (SELECT 1 FROM workEntries WHERE checklistID = ?1)
         OR EXISTS (SELECT 1 FROM labelsOfEntries WHERE checklistID = ?1)`,
      checklistID,
    ),
  isUsedBy: () => false,
}
