import { moveResponses } from '../../checklists/responses.ts'
import type { Database } from '../../core/data/database.ts'
import { momentOf } from '../../core/time/localTime.ts'
import { copyFiles } from '../../entries/files/attachments.ts'
import { placeOfDay, readDays, type DayRow } from '../reading/rows.ts'
import type { SeriesDay } from '../series/kind.ts'
import { seriesOf } from '../series/series.ts'
import { addDay, refreshDays, setPeople } from './days.ts'

/** Where the files are kept that each new day gets. It is no day, so that none takes them along when it is deleted. */
const seriesPlace = (taskID: number) => ({ kind: 'task', ID: taskID, dayID: -1 })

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
  span: ({ deadline }) => ({ start: deadline, end: deadline }),

  addDays(db, { ID: taskID, versionID }, days) {
    for (const day of days) {
      // The series was written long ago.
      addDay(db, { ...day, taskID, versionID }, day.deadline)
      copyFiles(db, seriesPlace(taskID), 'series', { kind: 'task', ID: taskID, dayID: day.dayID }, '')
    }
  },

  prepare(db, day, { seconds }) {
    db.update('tasks', day.taskID, { seconds })
    db.run("DELETE FROM attachmentPools WHERE kind = 'task' AND entryID = ? AND part = 'series'", day.taskID)
    copyFiles(db, placeOfDay(day), '', seriesPlace(day.taskID), 'series')
  },

  follow(db, day, later) {
    refreshDays(db, day.versionID)
    for (const one of later) {
      takeFiles(db, day, one)
      moveResponses(db, placeOfDay(one), day.checklistID)
      const [changed] = readDays(db, [one.eventID])
      const former = db.get<Pick<DayRow, 'options'>>('SELECT options FROM taskVersions WHERE ID = ?', one.versionID)
      setPeople(db, changed!, { former, since: changed!.deadline })
    }
  },

  /** Somebody has worked on it, answered, written or marked it for herself. */
  wasBegun: (db, { eventID, taskID, dayID }) =>
    !!db.get(
      `SELECT 1 FROM taskHistory WHERE eventID = ?1
       UNION ALL SELECT 1 FROM questResponses WHERE kind = 'task' AND entryID = ?2 AND dayID = ?3
       UNION ALL SELECT 1 FROM commentThreads WHERE kind = 'task' AND entryID = ?2 AND dayID = ?3
       UNION ALL SELECT 1 FROM memorized WHERE kind = 'task' AND entryID = ?2 AND dayID = ?3`,
      eventID,
      taskID,
      dayID,
    ),
})

/** What came from the series goes; what was added to this day stays. */
function takeFiles(db: Database, day: DayRow, later: SeriesDay) {
  db.run(
    `DELETE FROM attachments
     WHERE poolID = (SELECT ID FROM attachmentPools WHERE kind = 'task' AND entryID = ?1 AND dayID = ?2 AND part = '')
       AND EXISTS (
         SELECT 1 FROM attachmentPools JOIN attachments AS old ON old.poolID = attachmentPools.ID
         WHERE kind = 'task' AND entryID = ?1 AND part = 'series' AND old.title = attachments.title
           AND old.file IS attachments.file AND old.link IS attachments.link AND old.item IS attachments.item)`,
    later.taskID,
    later.dayID,
  )
  copyFiles(db, placeOfDay(day), '', placeOfDay(later), '')
}

export const growAllSeries = taskSeries.growAll
