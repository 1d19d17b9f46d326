import { isDeepStrictEqual } from 'node:util'
import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import type { Database } from '../../core/data/database.ts'
import { copyFiles, syncFiles } from '../../entries/files/attachments.ts'
import { serializeOptions } from '../changing/form/formInput.ts'
import type { PreviousOccurrence, VersionRow } from '../series/seriesKind.ts'
import { mergeChange } from '../series/mergeChange.ts'
import { filesOfVersion, optionsOf, type AppointmentOccurrence } from './rows.ts'
import type { Content } from './formInput.ts'
import { timesOf } from './times.ts'

type Origin = Pick<AppointmentOccurrence, 'createrID' | 'createTime'>

/** Stores the content of an appointment in the version `previous`, or in a new one. Returns the ID of the version. */
export function writeVersion(
  db: Database,
  taskID: number,
  content: Content,
  origin: Origin,
  previous?: number,
): number {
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
    options: serializeOptions(content.options),
    createrID: origin.createrID,
    createTime: origin.createTime,
  }
  if (previous) db.update('appointmentVersions', previous, row)
  const versionID = previous ?? db.insert('appointmentVersions', row)
  setPeople(db, versionID, content)
  return versionID
}

function setPeople(db: Database, versionID: number, { options, isTemplate }: Content) {
  for (const table of ['appointmentPeople', 'appointmentReminders']) {
    db.run(`DELETE FROM ${table} WHERE versionID = ?`, versionID)
  }
  // Nobody is invited to a template.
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

/** Returns who can read the appointment without being invited by name. */
const visibilityOf = ({ isPublic, options }: Content) => (options.recipients.all ? 'all' : isPublic)

const readVersion = (row: AppointmentOccurrence): Content & Origin => ({
  ...row,
  options: optionsOf(row),
  isTemplate: false,
})

/**
 * Call this after version `to` has replaced `from` in one occurrence, or also in all later ones. If no occurrence is
 * left with `from`, `to` gets its pool of files, so that open forms can still add files to it.
 */
export function passFiles(db: Database, from: number, to: number, occurrence: AppointmentOccurrence, mode: EditMode) {
  const isLeft = db.get(
    `SELECT 1 FROM appointmentDays WHERE versionID = ?1 AND eventID != ?2 AND (begins <= ?3 OR ?4 = 'onlyMe')
     UNION ALL SELECT 1 FROM appointments WHERE versionID = ?1 AND ?4 = 'onlyMe'`,
    from,
    occurrence.eventID,
    occurrence.begins,
    mode,
  )
  if (!isLeft) db.run("UPDATE attachmentPools SET entryID = ? WHERE kind = 'calendarVersion' AND entryID = ?", to, from)
}

/**
 * Creates a version of an appointment from `row`, with the changes that were made in `occurrence` since `before`.
 * Returns its ID.
 */
export function renewVersion(
  db: Database,
  row: VersionRow<AppointmentOccurrence>,
  occurrence: AppointmentOccurrence,
  before: PreviousOccurrence<AppointmentOccurrence>,
  all: AppointmentOccurrence[],
) {
  const [own, previous, now] = [readVersion(row), readVersion(before), readVersion(occurrence)]
  const renewed = mergeChange(own, previous, now, all.map(readVersion))
  // Merge the start and end of an appointment as one value, since they belong together.
  const times = isDeepStrictEqual(timesOf(previous), timesOf(now)) ? timesOf(own) : timesOf(now)
  if (visibilityOf(previous) !== visibilityOf(now)) {
    renewed.isPublic = now.isPublic
    renewed.options.recipients.all = now.options.recipients.all
  }
  const versionID = writeVersion(db, occurrence.taskID, { ...renewed, ...times }, renewed)
  passFiles(db, row.ID, versionID, before, 'future')
  copyFiles(db, filesOfVersion(row.ID), '', filesOfVersion(versionID), '')
  syncFiles(db, before.files, filesOfVersion(occurrence.versionID), [[filesOfVersion(versionID)]])
  return versionID
}
