import type { EditMode } from '../../../api/taskEditing.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { filesIn, handOnFiles, takeUploads } from '../../entries/files/attachments.ts'
import { dayIDOf } from '../series/dayIDs.ts'
import { repeats } from '../series/series.ts'
import { takeNumbers } from './numbers.ts'
import { filesOfVersion, findDay, type AppointmentDay } from './rows.ts'
import type { Wish } from './saving.ts'
import { appointmentSeries } from './series.ts'
import { writeVersion } from './versions.ts'

interface Author {
  userID: number
  ticket?: string | null
}

/** Keeps a new appointment, and gives its first day. To be called in a transaction. */
export function createAppointment(db: Database, quorlID: number, wish: Wish, author: Author): AppointmentDay {
  const taskID = takeNumbers(db, 'tasks')
  const versionID = writeVersion(db, taskID, wish, { createrID: author.userID, createTime: unixNow() })
  takeUploads(db, author, filesOfVersion(versionID))
  const { firstDay } = wish.series
  const isTemplate = wish.isTemplate ? 1 : 0
  const dayID = isTemplate ? 0 : dayIDOf(firstDay)
  const all = { quorlID, versionID, isTemplate }
  db.insert('appointments', { ID: taskID, ...all, isDraft: wish.isDraft ? 1 : 0, firstDay })
  const eventID = takeNumbers(db, 'taskDays')
  db.insert('appointmentDays', { eventID, taskID, dayID, ...all, planned: firstDay, ...wish.moments })
  appointmentSeries.start(db, findDay(db, taskID, dayID)!, wish)
  return findDay(db, taskID, dayID)!
}

type Answered = Pick<AppointmentDay, 'eventID' | 'startTime' | 'endTime'>

const answeredDays = (db: Database, taskID: number) =>
  db.all<Answered>(
    `SELECT eventID, startTime, endTime FROM appointmentDays
     WHERE taskID = ? AND eventID IN (SELECT eventID FROM appointmentAnswers)`,
    taskID,
  )

/** Who could come at the former time may not be able to now. Whoever moves it knows the new one. */
function askAgain(db: Database, answered: Answered[], userID: number) {
  for (const { eventID, startTime, endTime } of answered) {
    db.run(
      `DELETE FROM appointmentAnswers WHERE eventID = ?1 AND userID != ?2 AND NOT EXISTS (
         SELECT 1 FROM appointmentDays WHERE eventID = ?1 AND startTime = ?3 AND endTime = ?4)`,
      eventID,
      userID,
      startTime,
      endTime,
    )
  }
}

/** Changes an appointment as a form says. To be called in a transaction. */
export function changeAppointment(
  db: Database,
  day: AppointmentDay,
  wish: Wish,
  author: Author,
  mode: EditMode,
  createrID: number,
): AppointmentDay {
  const { taskID, eventID, createTime } = day
  // The other days of a series keep what they say.
  const former = repeats(day) ? undefined : day.versionID
  const before = { ...day, files: filesIn(db, filesOfVersion(day.versionID)) }
  const answered = answeredDays(db, taskID)
  const versionID = writeVersion(db, taskID, wish, { createrID, createTime }, former)
  handOnFiles(db, author, [filesOfVersion(day.versionID)], [filesOfVersion(versionID)])
  db.update('appointmentDays', eventID, { versionID, ...wish.moments }, 'eventID')
  const changed = () => findDay(db, taskID, day.dayID)!
  appointmentSeries.change(db, changed(), before, wish, mode)
  askAgain(db, answered, author.userID)
  db.update('appointments', taskID, { isDraft: wish.isDraft ? 1 : 0 })
  db.insert('appointmentEdits', { taskID, userID: author.userID, createTime: unixNow() })
  return changed()
}
