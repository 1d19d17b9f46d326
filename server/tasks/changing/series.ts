import { isDeepStrictEqual } from 'node:util'
import { moveResponses } from '../../checklists/responses.ts'
import type { Database } from '../../core/data/database.ts'
import { localTime, toUnixTime } from '../../core/time/localTime.ts'
import { copyFiles, syncFiles } from '../../entries/files/attachments.ts'
import { isStartedSql, optionsOf, taskRef, readOccurrenceHeads, type OccurrenceRow } from '../rows.ts'
import type { SeriesKind } from '../series/seriesKind.ts'
import { addOccurrence, copyVersionColumns, scheduleAlarms } from './occurrences.ts'
import { updateParticipants } from './recipients/participants.ts'
import { renewVersion } from './versions.ts'

/**
 * Key of the files that each new occurrence of a series gets. `dayID` is -1, so that they aren't deleted with an
 * occurrence.
 */
const seriesFilesKey = (taskID: number) => ({ kind: 'task', ID: taskID, dayID: -1 })

const escalationOf = (occurrence: Pick<OccurrenceRow, 'options'>, deadline: number) => {
  const { escalationType, escalationTime } = optionsOf(occurrence)
  return { deadline, escalationType, escalationTime }
}

/**
 * If a task repeats every few months, its next occurrence may not have been stored yet when its recipient left. Queues
 * this user again, so that a notification asks to reassign that occurrence. This is unnecessary if the previous
 * occurrence is still open.
 */
function queueLeavers(db: Database, taskID: number) {
  const [next, previous] = db.all<{ eventID: number; isDone: 0 | 1 }>(
    'SELECT eventID, isDone FROM taskDays WHERE taskID = ? ORDER BY planned DESC LIMIT 2',
    taskID,
  )
  if (!next || previous?.isDone === 0) return
  const leaversSql = `FROM taskRecipients JOIN taskDays USING (eventID) JOIN memberships USING (userID, quorlID)
    WHERE eventID = ? AND isActivated = '0'`
  db.run(`INSERT OR IGNORE INTO leavers SELECT userID, quorlID ${leaversSql}`, next.eventID)
  db.run(`INSERT OR IGNORE INTO regroupedDays SELECT eventID ${leaversSql}`, next.eventID)
}

interface TaskSeriesTypes {
  row: OccurrenceRow
  times: { seconds: number }
  moments: { deadline: number }
}

export const taskSeriesKind: SeriesKind<TaskSeriesTypes> = {
  name: 'task',
  entries: 'tasks',
  versions: 'taskVersions',
  days: 'taskDays',
  moment: 'deadline',
  isOpen: 'isDone = 0',
  isFixed: isStartedSql,
  hasResponses: isStartedSql,
  // Create occurrences at most 35 days ahead: their recipients are the members that the groups have at that time.
  horizon: today => today + 35,
  maxPastDays: 35,
  momentsOn: (date, { seconds }, timezone) => ({ deadline: toUnixTime({ day: date, seconds }, timezone) }),
  timesOf: (_version, deadline, timezone) => localTime(deadline, timezone),
  span: ({ deadline }) => ({ start: deadline, end: deadline }),

  addDays(db, { ID: taskID }, occurrences) {
    for (const occurrence of occurrences) {
      // Count the escalation from the deadline, since the series may have been created long ago.
      addOccurrence(db, { ...occurrence, taskID }, occurrence.deadline)
      copyFiles(db, seriesFilesKey(taskID), 'series', { kind: 'task', ID: taskID, dayID: occurrence.dayID }, '')
    }
    queueLeavers(db, taskID)
  },

  prepareNext(db, occurrence, { seconds }, before) {
    db.update('tasks', occurrence.taskID, { seconds })
    if (!before) {
      db.run("DELETE FROM attachmentPools WHERE kind = 'task' AND entryID = ? AND part = 'series'", occurrence.taskID)
    }
    // If the next occurrences have another checklist, they keep it.
    const hasSameChecklist =
      !before ||
      !!db.get(
        'SELECT 1 FROM taskVersions WHERE ID = ? AND checklistID IS ?',
        occurrence.versionID,
        occurrence.checklistID,
      )
    const seriesFiles = seriesFilesKey(occurrence.taskID)
    syncFiles(db, before?.files ?? [], taskRef(occurrence), [[seriesFiles, 'series', hasSameChecklist]])
  },

  mergeVersion: renewVersion,

  applyToLater(db, occurrence, before, later) {
    const eventIDs = later.map(({ eventID }) => eventID)
    copyVersionColumns(db, eventIDs)
    const laterNow = readOccurrenceHeads(db, eventIDs)
    syncFiles(
      db,
      before.files,
      taskRef(occurrence),
      laterNow.map(changed => [taskRef(changed), '', changed.checklistID === occurrence.checklistID]),
    )
    for (const [index, changed] of laterNow.entries()) {
      const previous = later[index]!
      moveResponses(db, taskRef(changed), changed.checklistID)
      updateParticipants(db, changed, { ...previous, isPublic: before.isPublic })
      const previousEscalation = escalationOf(previous, previous.moment)
      const keepsEscalation = isDeepStrictEqual(previousEscalation, escalationOf(changed, changed.deadline))
      scheduleAlarms(db, changed, keepsEscalation ? undefined : changed.deadline)
    }
  },
}
