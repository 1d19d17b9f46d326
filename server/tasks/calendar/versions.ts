import { isDeepStrictEqual } from 'node:util'
import type { RecipientsJson } from '../../../api/common.ts'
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

/** Stores who is invited to an appointment, who observes it, and when they are reminded. */
function setPeople(db: Database, versionID: number, { options, isTemplate }: Content) {
  for (const table of ['appointmentPeople', 'appointmentReminders']) {
    db.run(`DELETE FROM ${table} WHERE versionID = ?`, versionID)
  }
  // Nobody is invited to a template.
  if (isTemplate) return
  addPeople(db, versionID, options.recipients, 0)
  addPeople(db, versionID, options.observers, 1)
  for (const [role, minutes] of Object.entries(options.reminder)) {
    if (minutes === '' || !Number.isFinite(Number(minutes))) continue
    db.insert('appointmentReminders', { versionID, role, minutes: Number(minutes) })
  }
}

function addPeople(db: Database, versionID: number, selection: RecipientsJson, isObserver: 0 | 1) {
  const { user = [], group = [], all } = selection
  const row = { versionID, userID: null, groupID: null, isObserver }
  // A row without a user and a group stands for all internal users.
  if (all) db.insert('appointmentPeople', row)
  for (const userID of user) db.insert('appointmentPeople', { ...row, userID: Number(userID) })
  for (const groupID of group) db.insert('appointmentPeople', { ...row, groupID: Number(groupID) })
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
  const isStillUsed = db.get(
    `SELECT 1 FROM appointmentDays WHERE versionID = ?1 AND eventID != ?2 AND (begins <= ?3 OR ?4 = 'onlyMe')
     UNION ALL SELECT 1 FROM appointments WHERE versionID = ?1 AND ?4 = 'onlyMe'`,
    from,
    occurrence.eventID,
    occurrence.begins,
    mode,
  )
  if (!isStillUsed)
    db.run("UPDATE attachmentPools SET entryID = ? WHERE kind = 'calendarVersion' AND entryID = ?", to, from)
}

/**
 * Creates the new version of another occurrence: its previous one, with the changes that were made in the edited
 * occurrence. `before` and `edited` are that occurrence before and after the edit. Returns the ID of the version.
 */
export function renewVersion(
  db: Database,
  previousVersion: VersionRow<AppointmentOccurrence>,
  edited: AppointmentOccurrence,
  before: PreviousOccurrence<AppointmentOccurrence>,
  allVersions: AppointmentOccurrence[],
): number {
  const previousContent = readVersion(previousVersion)
  const contentBefore = readVersion(before)
  const contentAfter = readVersion(edited)
  const merged = mergeChange(previousContent, contentBefore, contentAfter, allVersions.map(readVersion))
  // Merge the start and end of an appointment as one value, since they belong together.
  const isTimeChanged = !isDeepStrictEqual(timesOf(contentBefore), timesOf(contentAfter))
  const times = timesOf(isTimeChanged ? contentAfter : previousContent)
  if (visibilityOf(contentBefore) !== visibilityOf(contentAfter)) {
    merged.isPublic = contentAfter.isPublic
    merged.options.recipients.all = contentAfter.options.recipients.all
  }
  const versionID = writeVersion(db, edited.taskID, { ...merged, ...times }, merged)
  const files = filesOfVersion(versionID)
  passFiles(db, previousVersion.ID, versionID, before, 'future')
  copyFiles(db, filesOfVersion(previousVersion.ID), '', files, '')
  syncFiles(db, before.files, filesOfVersion(edited.versionID), [[files]])
  return versionID
}
