import type { Database } from '../../core/database.ts'
import { unixNow } from '../../core/time.ts'
import { copyFiles, findPool, savedSession, takeUploads } from '../../entries/files/attachments.ts'
import { forgetEntry } from '../../entries/readers.ts'
import type { Reach } from '../changing/store.ts'
import { dayIDOf } from '../reading/plannedDay.ts'
import { takeNumbers } from './numbers.ts'
import { filesOfVersion, findDay, type AppointmentDay } from './rows.ts'
import type { Wish } from './saving.ts'
import {
  addDays,
  changeSeries,
  columnsOf,
  growSeries,
  momentsOn,
  readStored,
  removeDays,
  removeFrom,
} from './series.ts'

interface Author {
  userID: number
  ticket?: string | null
}

/** Who wrote it, and when. */
type Origin = Pick<AppointmentDay, 'createrID' | 'createTime'>

const versionOf = (wish: Wish, { createrID, createTime }: Origin) => ({
  calendarID: wish.calendarID,
  createrID,
  createTime,
  title: wish.title,
  text: wish.text,
  locationID: wish.locationID,
  locExtra: wish.locExtra,
  isPublic: wish.isPublic,
  isAllDay: wish.isAllDay,
  startSeconds: wish.startSeconds,
  endSeconds: wish.endSeconds,
  laterDays: wish.laterDays,
  options: JSON.stringify(wish.options),
})

function addVersion(db: Database, taskID: number, wish: Wish, origin: Origin): number {
  const versionID = db.insert('appointmentVersions', { taskID, ...versionOf(wish, origin) })
  setPeople(db, versionID, wish)
  return versionID
}

function setPeople(db: Database, versionID: number, { options, isTemplate }: Wish) {
  for (const table of ['appointmentPeople', 'appointmentReminders']) {
    db.run(`DELETE FROM ${table} WHERE versionID = ?`, versionID)
  }
  // Nobody comes to a template.
  if (isTemplate) return
  for (const [isObserver, { user = [], group = [], all }] of [options.recipients, options.observers].entries()) {
    const add = (who: { userID?: number; groupID?: number }) =>
      db.insert('appointmentPeople', { versionID, userID: null, groupID: null, isObserver, ...who })
    if (all) add({})
    for (const userID of user) add({ userID: Number(userID) })
    for (const groupID of group) add({ groupID: Number(groupID) })
  }
  for (const [role, minutes] of Object.entries(options.reminder)) {
    if (minutes === '' || !Number.isFinite(Number(minutes))) continue
    db.insert('appointmentReminders', { versionID, role, minutes: Number(minutes) })
  }
}

/** Keeps a new appointment, and gives its first day. To be called in a transaction. */
export function createAppointment(db: Database, quorlID: number, wish: Wish, author: Author): AppointmentDay {
  const taskID = takeNumbers(db, 'tasks')
  const versionID = addVersion(db, taskID, wish, { createrID: author.userID, createTime: unixNow() })
  takeUploads(db, author, filesOfVersion(versionID))
  db.insert('appointments', {
    ID: taskID,
    quorlID,
    versionID,
    isTemplate: wish.isTemplate ? 1 : 0,
    isDraft: wish.isDraft ? 1 : 0,
    ...columnsOf(wish.series),
  })
  const { firstDay } = wish.series
  addDays(db, readStored(db, taskID), [firstDay])
  growSeries(db, taskID, firstDay + 1)
  return findDay(db, taskID, wish.isTemplate ? 0 : dayIDOf(firstDay))!
}

/** A new version has the files of the former one, but for those that the form took out, and what the form brings. */
function moveFiles(db: Database, former: number, versionID: number, { userID, ticket }: Author) {
  const [from, to] = [filesOfVersion(former), filesOfVersion(versionID)]
  const session = ticket ? savedSession(db, ticket, userID) : undefined
  const showsThem = !!session?.poolID && session.poolID === findPool(db, from)?.ID
  if (former !== versionID && !showsThem) {
    copyFiles(db, from, '', to, '')
    db.run(
      `DELETE FROM attachments
       WHERE poolID = ?1 AND EXISTS (
         SELECT 1 FROM uploadRemovals JOIN attachments AS old ON old.ID = attachmentID
         WHERE uploadRemovals.ticket = ?2 AND old.title = attachments.title AND old.file IS attachments.file
           AND old.link IS attachments.link AND old.item IS attachments.item)`,
      findPool(db, to)?.ID ?? 0,
      session?.ticket ?? '',
    )
  }
  takeUploads(db, { userID, ticket }, to)
}

/** Changes an appointment as a form says. To be called in a transaction. */
export function changeAppointment(
  db: Database,
  day: AppointmentDay,
  wish: Wish,
  author: Author,
  reach: Reach,
  createrID: number,
): AppointmentDay {
  const { taskID, eventID, versionID: former } = day
  const isSeries = day.repeatType !== 'noRepeat' && !day.isTemplate
  const origin = { createrID, createTime: day.createTime }
  // The other days of a series keep what they say.
  const versionID = isSeries ? addVersion(db, taskID, wish, origin) : former
  if (!isSeries) {
    db.update('appointmentVersions', versionID, versionOf(wish, origin))
    setPeople(db, versionID, wish)
  }
  moveFiles(db, former, versionID, author)

  const { date, begins, startTime, endTime } = momentsOn(wish.series.firstDay, wish, day.timezone)
  const isAlone = isSeries && reach === 'onlyMe'
  db.run(
    `UPDATE appointmentDays SET versionID = ?, planned = ?, date = ?, begins = ?, startTime = ?, endTime = ?
     WHERE eventID = ?`,
    versionID,
    isAlone ? day.planned : date,
    date,
    begins,
    startTime,
    endTime,
    eventID,
  )
  const changed = () => findDay(db, taskID, day.dayID)!
  if (!isSeries) {
    db.update('appointments', taskID, { ...columnsOf(wish.series), isDraft: wish.isDraft ? 1 : 0 })
    growSeries(db, taskID, date + 1)
  } else if (!isAlone) changeSeries(db, changed(), day, wish.series, wish)
  db.insert('appointmentEdits', { taskID, userID: author.userID, createTime: unixNow() })
  return changed()
}

/** Deletes one day, or it and all that follow; with the last day goes the appointment. To be called in a transaction. */
export function deleteAppointment(db: Database, day: AppointmentDay, reach: Reach) {
  const { taskID } = day
  if (reach === 'future') removeFrom(db, day)
  else removeDays(db, taskID, [day])
  if (db.get('SELECT 1 FROM appointmentDays WHERE taskID = ?', taskID)) return
  if (reach !== 'future' && db.get('SELECT 1 FROM appointments WHERE ID = ? AND nextDay IS NOT NULL', taskID)) return
  db.run('DELETE FROM appointments WHERE ID = ?', taskID)
  forgetEntry(db, { kind: 'calendar', ID: taskID })
}
