import type { QuestAsset } from '../../../api/tasks/checklists.ts'
import type { Id } from '../../../api/common.ts'
import type {
  WorkDetailAnswer,
  WorkDetails,
  WorkLabel,
  WorkStatusChange,
} from '../../../api/operations/works/records.ts'
import type { WorkUnit } from '../../../api/operations/works/rooms.ts'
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
  noAnswers,
  readTasks,
  reservationRecord,
  staysOn,
  addMachineLocations,
  unitRecord,
  type EntryRow,
  type StayRow,
  type WorkLabelRow,
} from '../works/records.ts'
import { hasMinibar } from '../minibar/stock.ts'
import { findUnit, findWork, workRef, followUpOf, type WorkRow } from '../works/rows.ts'
import { labelApplies, switchableLabelsOf } from '../labels/workLabels.ts'

/** Seconds until a work can be finished: each routine has a minimum duration. */
export function timeRemaining(db: Database, { ID, routineID, status }: WorkRow): number {
  if (status !== 'in_progress') return 0
  const { leastTime } = db.get<{ leastTime: number }>('SELECT leastTime FROM routines WHERE ID = ?', routineID)!
  const start = db.get<{ time: number | null }>(
    "SELECT max(createTime) AS time FROM workChanges WHERE workID = ? AND newStatus = 'in_progress'",
    ID,
  )
  return start?.time ? Math.max(0, start.time + leastTime - unixNow()) : 0
}

/** Returns the checklist of a work's entry or of one of its labels, with the answers. Empty if there is none. */
function checklistWithAnswers(
  db: Database,
  readerID: number,
  { ID, workID }: EntryRow,
  checklistID: number | null,
): Pick<WorkLabel, 'checklist' | 'clResponses'> {
  const checklist = checklistID ? readChecklist(db, checklistID) : undefined
  if (!checklist?.quests.length) return {}
  const entryRef = { kind: 'workGroup', ID: workID, dayID: ID }
  // The checklists of an entry and of its labels share one list of answers.
  const questIDs = new Set(checklist.quests.map(quest => quest.ID))
  const answers = loadAnswers(db, entryRef).filter(({ questID }) => questIDs.has(questID))
  return {
    checklist: withReplacedMachines(db, checklist, answers),
    clResponses: toAnswerRecords(db, entryRef, answers, createFollowUpLoader(db, readerID)),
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

/** Returns the room or the machine of a work. A machine comes with its location, and with what its readings need. */
function loadWorkUnit(db: Database, unitID: number): WorkUnit {
  const workUnit = unitRecord(findUnit(db, unitID)!)
  if (workUnit.type !== 'asset') return workUnit
  addMachineLocations(db, new Map([[unitID, workUnit]]))
  return { ...workUnit, asset: assetOf(db, workUnit.objID) }
}

/** Returns the parts of a work by condition, with their checklists, labels and notes. */
function entriesByCondition(
  db: Database,
  work: WorkRow,
  entries: EntryRow[],
  labels: WorkLabelRow[],
  stays: StayRow[],
  readerID: number,
): WorkDetails['works'] {
  const readNotes = createNotesReader(db, work.quorlID, work.flavour)
  const labelsOfHotel = labelsOfQuorl(db, work.quorlID, work.flavour).map(labelRecord)

  const records: WorkDetails['works'] = {}
  for (const entry of entries) {
    const { ID, condition, checklistID } = entry
    const settingID = entry.settingID ?? 0
    const applicableLabels = labelsOfHotel.filter(label => labelApplies(label, work, condition))
    const entryLabels = labels.filter(({ entryID }) => entryID === ID)
    records[condition] = {
      ID,
      condition,
      quorlID: work.quorlID,
      routineID: work.routineID,
      fromSetting: settingID,
      initID: work.unitID,
      ...checklistWithAnswers(db, readerID, entry, checklistID),
      workSetting: { labelSettings: applicableLabels.map(label => ({ labelID: label.ID, settingID })) },
      workLabels: entryLabels.map(label => ({
        labelID: label.labelID,
        credits: label.credits,
        ...checklistWithAnswers(db, readerID, entry, label.checklistID),
      })),
      fromUnitStatus: notesFor(condition, work.day, stays, readNotes),
    }
  }
  return records
}

function detailsOf(db: Database, work: WorkRow, readerID: number): WorkDetails {
  const entries = entriesOf(db, [work.ID])
  const labels = labelsOf(db, entries)
  const stays = staysOn(db, [work.unitID], work.day)
  const statusChanges = db.all<WorkStatusChange>(
    `SELECT newStatus, createTime, coalesce(userID, 0) AS userID, result FROM workChanges
     WHERE workID = ? ORDER BY ID DESC`,
    work.ID,
  )
  const entryRef = workRef(work)
  const files = poolsOf(db, entryRef).get('') ?? noFiles
  return {
    ...baseRecord(work, loadWorkUnit(db, work.unitID)),
    day: toUnixTime({ day: work.day, seconds: 0 }, timezoneOfQuorl(db, work.quorlID)),
    tasks: work.flavour === 'ppm' ? [...readTasks(db, [work]).values()] : undefined,
    works: entriesByCondition(db, work, entries, labels, stays, readerID),
    reassignToID: 0,
    statusChanges: statusChanges.map(omitNulls),
    reservations: Object.fromEntries(stays.map(stay => [stay.ID, reservationRecord(stay)])),
    timeRemaining: timeRemaining(db, work),
    checklistMeta: checklistMetas(db, entries, labels).get(work.ID) ?? noAnswers,
    commentPool: commentPool(db, entryRef, readerID),
    commentCount: commentCount(db, entryRef),
    previousReadTime: findReader(db, entryRef, readerID)?.readTime || false,
    attachementPoolID: Number(files.attachementPoolID),
    attachements: files.attachements.flatMap(file => linkedFile(db, readerID, file)),
  }
}

/** Returns the codes of the tags on a room or machine. */
const tagsOn = (db: Database, quorlID: number, { type, objID }: WorkUnit) =>
  db.all<{ code: string }>(
    `SELECT code FROM tagObjects JOIN smartTags ON smartTags.ID = tagID
     WHERE objType = ? AND objID = ? AND quorlID = ?`,
    type === 'asset' ? 'asset' : 'roomLocation',
    Number(objID),
    quorlID,
  )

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
      const { workID, background } = request.body
      const { userID } = sessionOf(request)
      const row = openAvailableWork(request, workID)
      const rights = workRightsOn(db, row, userID)
      // Load the details before marking the work as read: they contain when the user read it before.
      const work = detailsOf(db, row, userID)
      const previous = row.previousID ? findWork(db, row.previousID) : undefined
      const followUp = followUpOf(db, row.ID)
      if (!background) markEntryRead(db, workRef(row), userID, readTime(request))
      return {
        success: true,
        work: {
          ...work,
          previousWork: previous && detailsOf(db, previous, userID),
          followUpWork: followUp && detailsOf(db, followUp, userID),
          // A finished cleaning can't be reassigned, but the inspection after it can.
          reassignToID: followUp && isFinished(row.status) ? followUp.ID : 0,
        },
        ...switchableLabelsOf(db, row, userID),
        canChangeStatus: rights.change,
        canSetWorkStatus: rights.set,
        isPerhapsOccupied: isPerhapsOccupied(db, findUnit(db, row.unitID)!),
        mobileTags: tagsOn(db, row.quorlID, work.workUnit),
        hasMinibar: hasMinibar(db, row.unitID),
        ownRole: findReader(db, workRef(row), userID)?.isObserver ? ['observer'] : [],
      }
    },
  )
}
