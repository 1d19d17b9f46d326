import { isDeepStrictEqual } from 'node:util'
import { moveResponses } from '../../checklists/responses.ts'
import type { Database } from '../../core/data/database.ts'
import { localTime, momentOf } from '../../core/time/localTime.ts'
import { copyFiles, followFiles } from '../../entries/files/attachments.ts'
import { isBegun, optionsOf, placeOfDay, readDayHeads, type DayRow } from '../rows.ts'
import type { SeriesDay } from '../series/kind.ts'
import { seriesOf } from '../series/series.ts'
import { addDay, refreshDays, setAlarms, setPeople } from './days.ts'
import { renewVersion } from './versions.ts'

/** Where the files are kept that each new day gets. It is no day, so that none takes them along when it is deleted. */
const seriesPlace = (taskID: number) => ({ kind: 'task', ID: taskID, dayID: -1 })

const escalationOf = (day: Pick<DayRow, 'options'>, deadline: number) => {
  const { escalationType, escalationTime } = optionsOf(day)
  return { deadline, escalationType, escalationTime }
}

const wasBegun = (db: Database, { eventID }: SeriesDay) =>
  Boolean(db.get(`SELECT 1 FROM taskDays WHERE eventID = ? AND ${isBegun}`, eventID))

/**
 * What comes once in some months had no open day when somebody left: whoever has to find another one hears of the next. While
 * the day before it is open, she has heard.
 */
function tellOfLeft(db: Database, taskID: number) {
  const [next, former] = db.all<{ eventID: number; isDone: 0 | 1 }>(
    'SELECT eventID, isDone FROM taskDays WHERE taskID = ? ORDER BY planned DESC LIMIT 2',
    taskID,
  )
  if (!next || former?.isDone === 0) return
  const left = `FROM taskRecipients JOIN taskDays USING (eventID) JOIN memberships USING (userID, quorlID)
    WHERE eventID = ? AND isActivated = '0'`
  db.run(`INSERT OR IGNORE INTO leavers SELECT userID, quorlID ${left}`, next.eventID)
  db.run(`INSERT OR IGNORE INTO regroupedDays SELECT eventID ${left}`, next.eventID)
}

export const taskSeries = seriesOf<{ seconds: number }, { deadline: number }, DayRow>({
  name: 'task',
  entries: 'tasks',
  versions: 'taskVersions',
  days: 'taskDays',
  moment: 'deadline',
  isOpen: 'isDone = 0',
  // Its people are those whom a group has when the day is made.
  horizon: today => today + 35,
  behind: 35,
  momentsOn: (date, { seconds }, timezone) => ({ deadline: momentOf({ day: date, seconds }, timezone) }),
  timesOf: (_db, { moment }, timezone) => localTime(moment, timezone),
  span: ({ deadline }) => ({ start: deadline, end: deadline }),

  addDays(db, { ID: taskID }, days) {
    for (const day of days) {
      // The series was written long ago.
      addDay(db, { ...day, taskID }, day.deadline)
      copyFiles(db, seriesPlace(taskID), 'series', { kind: 'task', ID: taskID, dayID: day.dayID }, '')
    }
    tellOfLeft(db, taskID)
  },

  prepare(db, day, { seconds }, before) {
    db.update('tasks', day.taskID, { seconds })
    if (!before) {
      db.run("DELETE FROM attachmentPools WHERE kind = 'task' AND entryID = ? AND part = 'series'", day.taskID)
    }
    const isSame = 'SELECT 1 FROM taskVersions WHERE ID = ? AND checklistID IS ?'
    const hasSameList = !before || !!db.get(isSame, day.versionID, day.checklistID)
    followFiles(db, before?.files ?? [], placeOfDay(day), [[seriesPlace(day.taskID), 'series', hasSameList]])
  },

  renew: renewVersion,

  follow(db, day, before, later) {
    const IDs = later.map(({ eventID }) => eventID)
    refreshDays(db, IDs)
    const days = readDayHeads(db, IDs)
    followFiles(
      db,
      before.files,
      placeOfDay(day),
      days.map(changed => [placeOfDay(changed), '', changed.checklistID === day.checklistID]),
    )
    days.forEach((changed, at) => {
      moveResponses(db, placeOfDay(changed), changed.checklistID)
      const former = later[at]!
      const keepsEscalation = isDeepStrictEqual(
        escalationOf(former, former.moment),
        escalationOf(changed, changed.deadline),
      )
      setPeople(db, changed, { ...former, isPublic: before.isPublic })
      setAlarms(db, changed, keepsEscalation ? undefined : changed.deadline)
    })
  },

  wasBegun,
  isHeld: wasBegun,
})

export const growSeries = taskSeries.growNext
