import { isDeepStrictEqual } from 'node:util'
import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import type { Database } from '../../core/data/database.ts'
import { copyFiles, followFiles } from '../../entries/files/attachments.ts'
import { writeOptions } from '../changing/saving.ts'
import type { Former, VersionRow } from '../series/kind.ts'
import { takeOver } from '../series/takeOver.ts'
import { filesOfVersion, optionsOf, type AppointmentDay } from './rows.ts'
import type { Content } from './saving.ts'
import { timesOf } from './times.ts'

/** Who wrote it, and when. */
type Origin = Pick<AppointmentDay, 'createrID' | 'createTime'>

/** Keeps what a form says in this version, or in a new one. Gives its id. */
export function writeVersion(db: Database, taskID: number, content: Content, origin: Origin, former?: number): number {
  const row = {
    taskID,
    calendarID: content.calendarID,
    title: content.title,
    text: content.text,
    locationID: content.locationID,
    locExtra: content.locExtra,
    isPublic: content.isPublic,
    isAllDay: content.isAllDay,
    startSeconds: content.startSeconds,
    endSeconds: content.endSeconds,
    laterDays: content.laterDays,
    options: writeOptions(content.options),
    createrID: origin.createrID,
    createTime: origin.createTime,
  }
  if (former) db.update('appointmentVersions', former, row)
  const versionID = former ?? db.insert('appointmentVersions', row)
  setPeople(db, versionID, content)
  return versionID
}

function setPeople(db: Database, versionID: number, { options, isTemplate }: Content) {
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

/** Whom it is open to. */
const audienceOf = ({ isPublic, options }: Content) => (options.recipients.all ? 'all' : isPublic)

const readVersion = (row: AppointmentDay): Content & Origin => ({ ...row, options: optionsOf(row), isTemplate: false })

/**
 * Another version takes the place of this one from a day on, or on that alone. Where no day is left with this one, its files
 * themselves go over: whoever has a form open goes on with them.
 */
export function passFiles(db: Database, from: number, to: number, day: AppointmentDay, mode: EditMode) {
  const isLeft = db.get(
    `SELECT 1 FROM appointmentDays WHERE versionID = ?1 AND eventID != ?2 AND (begins <= ?3 OR ?4 = 'onlyMe')
     UNION ALL SELECT 1 FROM appointments WHERE versionID = ?1 AND ?4 = 'onlyMe'`,
    from,
    day.eventID,
    day.begins,
    mode,
  )
  if (!isLeft) db.run("UPDATE attachmentPools SET entryID = ? WHERE kind = 'calendarVersion' AND entryID = ?", to, from)
}

/** Makes a version of another one, in which the same has changed as in this day. Gives its id. */
export function renewVersion(
  db: Database,
  row: VersionRow<AppointmentDay>,
  day: AppointmentDay,
  before: Former<AppointmentDay>,
  all: AppointmentDay[],
) {
  const [own, former, now] = [readVersion(row), readVersion(before), readVersion(day)]
  const renewed = takeOver(own, former, now, all.map(readVersion))
  // These mean something only together.
  const times = isDeepStrictEqual(timesOf(former), timesOf(now)) ? timesOf(own) : timesOf(now)
  if (audienceOf(former) !== audienceOf(now)) {
    renewed.isPublic = now.isPublic
    renewed.options.recipients.all = now.options.recipients.all
  }
  const versionID = writeVersion(db, day.taskID, { ...renewed, ...times }, renewed)
  passFiles(db, row.ID, versionID, before, 'future')
  copyFiles(db, filesOfVersion(row.ID), '', filesOfVersion(versionID), '')
  followFiles(db, before.files, filesOfVersion(day.versionID), [[filesOfVersion(versionID)]])
  return versionID
}
