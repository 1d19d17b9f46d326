import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { removeFollowersWithoutAccess } from '../../entries/readers.ts'
import { filesIn } from '../../entries/files/attachments.ts'
import { applyUploads } from '../../entries/files/applyUploads.ts'
import { dayIDOf } from '../series/dayIDs.ts'
import { changeSeries, startSeries } from '../series/changeSeries.ts'
import { repeats } from '../series/series.ts'
import { storeInvited } from './invitations.ts'
import { reserveIDs } from './reserveIDs.ts'
import { invitedUsers } from './people.ts'
import { answersTo, takeSnapshot, visibleContent } from './snapshot.ts'
import { mayRead } from './rights.ts'
import {
  answersOf,
  filesOfVersion,
  findAppointmentOccurrence,
  optionsOf,
  appointmentRef,
  type AppointmentOccurrence,
} from './rows.ts'
import type { AppointmentInput } from './formInput.ts'
import { appointmentSeriesKind } from './series.ts'
import { notifyOfSave } from './notify.ts'
import { isMoved, timesOf } from './times.ts'
import { passFiles, writeVersion } from './versions.ts'

interface Author {
  userID: number
  ticket?: string | null
}

/** Stores a new appointment and returns its first occurrence. Call this inside a transaction. */
export function createAppointment(
  db: Database,
  quorlID: number,
  input: AppointmentInput,
  author: Author,
): AppointmentOccurrence {
  const taskID = reserveIDs(db, 'tasks')
  const versionID = writeVersion(db, taskID, input, { createrID: author.userID, createTime: unixNow() })
  applyUploads(db, { ...author, isHidden: input.isTemplate }, filesOfVersion(versionID))
  const { firstDay } = input.series
  const sharedColumns = { quorlID, versionID, isTemplate: input.isTemplate ? 1 : 0 }
  db.insert('appointments', { ID: taskID, ...sharedColumns, isDraft: input.isDraft ? 1 : 0, firstDay })
  const dayID = input.isTemplate ? 0 : dayIDOf(firstDay)
  const eventID = reserveIDs(db, 'taskDays')
  db.insert('appointmentDays', { eventID, taskID, dayID, ...sharedColumns, planned: firstDay, ...input.moments })
  startSeries(db, appointmentSeriesKind, findAppointmentOccurrence(db, taskID, dayID)!, input)
  return findAppointmentOccurrence(db, taskID, dayID)!
}

/** Serializes everything that a form can change, in two parts: who is invited, and all else. */
function serializeContent(db: Database, occurrence: AppointmentOccurrence) {
  const { recipients, observers, ...options } = optionsOf(occurrence)
  const files = filesIn(db, filesOfVersion(occurrence.versionID)).map(file => file.content ?? file.ID)
  return {
    people: JSON.stringify([recipients, observers]),
    others: JSON.stringify([visibleContent({ ...occurrence, options: JSON.stringify(options) }), files]),
  }
}

/** Removes users who observe an occurrence of this appointment, but may no longer read it. */
function removeObservers(db: Database, { taskID }: AppointmentOccurrence) {
  const observed = db.all<{ dayID: number }>(
    "SELECT DISTINCT dayID FROM entryReaders WHERE kind = 'calendar' AND entryID = ? AND isObserver = 1",
    taskID,
  )
  const occurrences = observed.map(({ dayID }) => findAppointmentOccurrence(db, taskID, dayID))
  for (const occurrence of occurrences) {
    if (!occurrence) continue
    removeFollowersWithoutAccess(db, appointmentRef(occurrence), userID => mayRead(db, occurrence, userID))
  }
}

/**
 * Applies the input of a form to an appointment, and notifies users. `isWanted` is whether the author notifies users who
 * don't have to answer. Call this inside a transaction.
 */
export function changeAppointment(
  db: Database,
  occurrence: AppointmentOccurrence,
  formInput: AppointmentInput,
  author: Author,
  mode: EditMode,
  createrID: number,
  isWanted = true,
): AppointmentOccurrence {
  const { taskID, dayID, eventID, createTime } = occurrence
  const input = withStoredTimes(formInput, occurrence)
  const files = filesIn(db, filesOfVersion(occurrence.versionID))
  const previouslyInvited = invitedUsers(db, occurrence)
  const previousContent = serializeContent(db, occurrence)
  const before = takeSnapshot(db, occurrence)
  // The responses to the invitation, for notifying users who lose an occurrence. If only this one changes, the others
  // stay.
  const answers = answersTo(db, mode === 'future' ? before : [occurrence])

  // The other occurrences of a series keep their version, so this one gets a new one.
  const reusableVersionID = repeats(occurrence) ? undefined : occurrence.versionID
  const versionID = writeVersion(db, taskID, input, { createrID, createTime }, reusableVersionID)
  passFiles(db, occurrence.versionID, versionID, occurrence, mode)
  const uploads = { ...author, isHidden: input.isTemplate }
  applyUploads(db, uploads, filesOfVersion(versionID), '', [filesOfVersion(occurrence.versionID)])
  db.update('appointmentDays', eventID, { versionID, ...input.moments }, 'eventID')
  const reload = () => findAppointmentOccurrence(db, taskID, dayID)!
  const edit = { before: { ...occurrence, files }, after: reload(), input }
  changeSeries(db, appointmentSeriesKind, edit, mode)
  if (occurrence.isKept) updateStoredInvited(db, reload(), input, previouslyInvited)
  db.update('appointments', taskID, { isDraft: input.isDraft ? 1 : 0 })
  db.insert('appointmentEdits', { taskID, userID: author.userID, createTime: unixNow() })

  const changed = reload()
  removeObservers(db, changed)
  const content = serializeContent(db, changed)
  const hasOnlyNewGuests = content.others === previousContent.others
  const isUnchanged = hasOnlyNewGuests && content.people === previousContent.people
  if (!input.isTemplate && !isUnchanged) {
    notifyOfSave(db, changed, author.userID, { before, mode, answers, hasOnlyNewGuests }, isWanted)
  }
  return changed
}

/**
 * If an appointment is in the hour that daylight saving time skips, the form shows another time. Returns the input with
 * the stored time, unless the user has changed it.
 */
function withStoredTimes(input: AppointmentInput, occurrence: AppointmentOccurrence): AppointmentInput {
  const isTimeUnchanged = input.isAllDay === occurrence.isAllDay && !isMoved(occurrence, input.moments)
  return isTimeUnchanged ? { ...input, ...timesOf(occurrence) } : input
}

/** Updates who was invited to an appointment that has ended: see `AppointmentOccurrence.isKept`. */
function updateStoredInvited(
  db: Database,
  occurrence: AppointmentOccurrence,
  { options }: AppointmentInput,
  previouslyInvited: number[],
) {
  const invited = invitedUsers(db, occurrence)
  const storedUsers = [...answersOf(db, occurrence).keys()]
  const remaining = storedUsers.filter(userID => invited.includes(userID) || !previouslyInvited.includes(userID))
  // Users who have joined a group since then weren't invited, unless the author adds them now.
  const invitedByName = options.recipients.user?.map(Number) ?? []
  const added = invited.filter(userID => !previouslyInvited.includes(userID) || invitedByName.includes(userID))
  storeInvited(db, occurrence, [...remaining, ...added])
}
