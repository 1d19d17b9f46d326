import type { QuestAsset } from '../../../api/tasks/checklists.ts'
import type { Id } from '../../../api/common.ts'
import type {
  WorkDetailAnswer,
  WorkDetails,
  WorkEntry,
  WorkLabel,
  WorkStatusChange,
} from '../../../api/operations/works/records.ts'
import { isFinished } from '../../../api/operations/works/steps.ts'
import type { FastifyInstance } from 'fastify'
import { readChecklist } from '../../checklists/checklists.ts'
import { withReplacedMachines } from '../../checklists/meters.ts'
import { loadAnswers, toAnswerRecords } from '../../checklists/responses.ts'
import { omitNulls, type Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { sessionOf } from '../../core/org/access.ts'
import { readTime } from '../../core/requests/readTime.ts'
import { idSchema, objectSchema } from '../../core/requests/schemas.ts'
import { toUnixTime } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import { commentPool } from '../../entries/comments/commentPool.ts'
import { commentCount } from '../../entries/commentRows.ts'
import { noFiles, poolsOf } from '../../entries/files/attachments.ts'
import { markEntryRead, findReader } from '../../entries/readers.ts'
import { createFollowUpLoader, linkedFile } from '../../tasks/reading/linkedEntries.ts'
import { isPerhapsOccupied } from './roomStatus.ts'
import { labelRecord, labelsOfQuorl } from '../labels/labels.ts'
import { openAvailableWork, workRightsOn } from '../works/openWork.ts'
import {
  baseRecord,
  checklistMetas,
  entriesOf,
  labelsOf,
  notesFor,
  createNotesReader,
  readTasks,
  reservationRecord,
  staysOn,
  addMachineLocations,
  unitRecord,
  type EntryRow,
  type WorkLabelRow,
} from '../works/records.ts'
import { hasMinibar } from '../minibar/stock.ts'
import { findUnit, findWork, workRef, followUpOf, type WorkRow } from '../works/rows.ts'
import { switchableLabels } from '../labels/workLabels.ts'

/** Seconds until a work can be finished: each routine has a minimum duration. */
export function timeRemaining(db: Database, { ID, routineID, status }: WorkRow): number {
  if (status !== 'in_progress') return 0
  const { leastTime } = db.get<{ leastTime: number }>('SELECT leastTime FROM routines WHERE ID = ?', routineID)!
  const start = db.get<{ time: number | null }>(
    "SELECT max(createTime) AS time FROM workChanges WHERE workID = ? AND newStatus = 'in_progress'",
    ID,
  )?.time
  return start ? Math.max(0, start + leastTime - unixNow()) : 0
}

/** Returns the checklist of a work's entry or of one of its labels, with the answers. */
function checklistWithAnswers(db: Database, readerID: number, entry: EntryRow, checklistID: number | null) {
  const checklist = checklistID ? readChecklist(db, checklistID) : undefined
  if (!checklist?.quests.length) return {}
  const entryRef = { kind: 'workGroup', ID: entry.workID, dayID: entry.ID }
  const questIDs = new Set(checklist.quests.map(({ ID }) => ID))
  const rows = loadAnswers(db, entryRef).filter(({ questID }) => questIDs.has(questID))
  return {
    checklist: withReplacedMachines(db, checklist, rows),
    clResponses: toAnswerRecords(db, entryRef, rows, createFollowUpLoader(db, readerID)),
  }
}

/** Loads the fields of a machine that its meter readings need. */
const assetOf = (db: Database, ID: Id) =>
  omitNulls(
    db.get<QuestAsset>(
      `SELECT ID, name, counterType, measurementType, counterUnit AS unit, counterFactor FROM assets WHERE ID = ?`,
      Number(ID),
    ) ?? { ID, name: '' },
  )

function detailsOf(db: Database, work: WorkRow, readerID: number): WorkDetails {
  const entries = entriesOf(db, [work.ID])
  const labels = labelsOf(db, entries)
  const stays = staysOn(db, [work.unitID], work.day)
  const notesOf = createNotesReader(db, work.quorlID)
  const timezone = timezoneOfQuorl(db, work.quorlID)
  const entryRef = workRef(work)
  const files = poolsOf(db, entryRef).get('') ?? noFiles
  const unit = unitRecord(findUnit(db, work.unitID)!)
  if (unit.type === 'asset') addMachineLocations(db, new Map([[work.unitID, unit]]))
  const labelsOfHotel = labelsOfQuorl(db, work.quorlID, work.flavour).map(labelRecord)

  const entryRecord = (entry: EntryRow): WorkEntry => {
    const fromUnitStatus = notesFor(entry.condition, work.day, stays, notesOf)
    const workLabel = ({ labelID, credits, checklistID }: WorkLabelRow): WorkLabel => ({
      labelID,
      credits,
      ...checklistWithAnswers(db, readerID, entry, checklistID),
    })
    return {
      ID: entry.ID,
      condition: entry.condition,
      quorlID: work.quorlID,
      routineID: work.routineID,
      fromSetting: entry.settingID ?? 0,
      initID: work.unitID,
      ...checklistWithAnswers(db, readerID, entry, entry.checklistID),
      workSetting: {
        labelSettings: labelsOfHotel
          .filter(label => switchableLabels.fits(label, work, entry.condition))
          .map(({ ID }) => ({ labelID: ID, settingID: entry.settingID ?? 0 })),
      },
      workLabels: labels.filter(({ entryID }) => entryID === entry.ID).map(workLabel),
      ...(fromUnitStatus && { fromUnitStatus }),
    }
  }

  return {
    ...baseRecord(work, unit.type === 'asset' ? { ...unit, asset: assetOf(db, unit.objID) } : unit),
    day: toUnixTime({ day: work.day, seconds: 0 }, timezone),
    ...(work.flavour === 'ppm' && { tasks: [...readTasks(db, [work]).values()] }),
    works: Object.fromEntries(entries.map(entry => [entry.condition, entryRecord(entry)])),
    reassignToID: 0,
    statusChanges: db
      .all<WorkStatusChange>(
        `SELECT newStatus, createTime, coalesce(userID, 0) AS userID, result FROM workChanges
         WHERE workID = ? ORDER BY ID DESC`,
        work.ID,
      )
      .map(omitNulls),
    reservations: Object.fromEntries(stays.map(stay => [stay.ID, reservationRecord(stay)])),
    timeRemaining: timeRemaining(db, work),
    checklistMeta: checklistMetas(db, entries, labels).get(work.ID) ?? {
      questCount: 0,
      done: 0,
      problem: 0,
      skipped: 0,
    },
    commentPool: commentPool(db, entryRef, readerID),
    commentCount: commentCount(db, entryRef),
    previousReadTime: findReader(db, entryRef, readerID)?.readTime || false,
    attachementPoolID: Number(files.attachementPoolID),
    attachements: files.attachements.flatMap(file => linkedFile(db, readerID, file)),
  }
}

/** Route for the details of a work, with those of the works before and after it. */
export function workDetailRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/housekeeping/work/details',
    {
      schema: {
        body: objectSchema<{ workID: Id; background?: boolean }>(
          { workID: idSchema },
          { background: { type: 'boolean' } },
        ),
      },
    },
    (request): WorkDetailAnswer => {
      const row = openAvailableWork(request, request.body.workID)
      const { userID } = sessionOf(request)
      const rights = workRightsOn(db, row, userID)
      const work = detailsOf(db, row, userID)
      const previous = row.previousID ? findWork(db, row.previousID) : undefined
      const followUp = followUpOf(db, row.ID)
      if (!request.body.background) markEntryRead(db, workRef(row), userID, readTime(request))
      return {
        success: true,
        work: {
          ...work,
          ...(previous && { previousWork: detailsOf(db, previous, userID) }),
          ...(followUp && { followUpWork: detailsOf(db, followUp, userID) }),
          // A finished cleaning can't be reassigned, but the inspection after it can.
          reassignToID: followUp && isFinished(row.status) ? followUp.ID : 0,
        },
        ...switchableLabels.of(db, row, userID),
        canChangeStatus: rights.change,
        canSetWorkStatus: rights.set,
        isPerhapsOccupied: isPerhapsOccupied(db, findUnit(db, row.unitID)!),
        mobileTags: db.all<{ code: string }>(
          `SELECT code FROM tagObjects JOIN smartTags ON smartTags.ID = tagID
           WHERE objType = ? AND objID = ? AND quorlID = ?`,
          work.workUnit.type === 'asset' ? 'asset' : 'roomLocation',
          Number(work.workUnit.objID),
          row.quorlID,
        ),
        hasMinibar: hasMinibar(db, row.unitID),
        ownRole: findReader(db, workRef(row), userID)?.isObserver ? ['observer'] : [],
      }
    },
  )
}
