import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { removeFollowersWithoutAccess } from '../../entries/readers.ts'
import { filesIn } from '../../entries/files/attachments.ts'
import { applyUploads } from '../../entries/files/applyUploads.ts'
import { dayIDOf } from '../series/dayIDs.ts'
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
import { appointmentSeries } from './series.ts'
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
  const isTemplate = input.isTemplate ? 1 : 0
  const dayID = isTemplate ? 0 : dayIDOf(firstDay)
  const all = { quorlID, versionID, isTemplate }
  db.insert('appointments', { ID: taskID, ...all, isDraft: input.isDraft ? 1 : 0, firstDay })
  const eventID = reserveIDs(db, 'taskDays')
  db.insert('appointmentDays', { eventID, taskID, dayID, ...all, planned: firstDay, ...input.moments })
  appointmentSeries.start(db, findAppointmentOccurrence(db, taskID, dayID)!, input)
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

/** Removes observers who may no longer read an occurrence. */
function removeObservers(db: Database, { taskID }: AppointmentOccurrence) {
  const followed = db.all<{ dayID: number }>(
    "SELECT DISTINCT dayID FROM entryReaders WHERE kind = 'calendar' AND entryID = ? AND isObserver = 1",
    taskID,
  )
  for (const occurrence of followed.flatMap(({ dayID }) => findAppointmentOccurrence(db, taskID, dayID) ?? [])) {
    removeFollowersWithoutAccess(db, appointmentRef(occurrence), userID => mayRead(db, occurrence, userID))
  }
}

/** Applies the input of a form to an appointment, and notifies users. Call this inside a transaction. */
export function changeAppointment(
  db: Database,
  occurrence: AppointmentOccurrence,
  input: AppointmentInput,
  author: Author,
  mode: EditMode,
  createrID: number,
  isWanted = true,
): AppointmentOccurrence {
  const { taskID, eventID, createTime } = occurrence
  // If the appointment is in the hour that daylight saving time skips, the form shows another time. Keep the stored one
  // unless the user has changed it.
  const isTimeUnchanged = input.isAllDay === occurrence.isAllDay && !isMoved(occurrence, input.moments)
  const adjusted = isTimeUnchanged ? { ...input, ...timesOf(occurrence) } : input
  // The other occurrences of a series keep their version.
  const previous = repeats(occurrence) ? undefined : occurrence.versionID
  const files = filesIn(db, filesOfVersion(occurrence.versionID))
  const invited = invitedUsers(db, occurrence)
  const [content, before] = [serializeContent(db, occurrence), takeSnapshot(db, occurrence)]
  // The responses to the invitation, for notifying users who lose an occurrence. If only this one changes, the others
  // stay.
  const answers = answersTo(db, mode === 'future' ? before : [occurrence])
  const versionID = writeVersion(db, taskID, adjusted, { createrID, createTime }, previous)
  passFiles(db, occurrence.versionID, versionID, occurrence, mode)
  const isHidden = adjusted.isTemplate
  applyUploads(db, { ...author, isHidden }, filesOfVersion(versionID), '', [filesOfVersion(occurrence.versionID)])
  db.update('appointmentDays', eventID, { versionID, ...adjusted.moments }, 'eventID')
  appointmentSeries.change(
    db,
    findAppointmentOccurrence(db, taskID, occurrence.dayID)!,
    { ...occurrence, files },
    adjusted,
    mode,
  )
  if (occurrence.isKept) {
    // Users who have joined a group since then weren't invited, unless the author adds them now.
    const still = invitedUsers(db, findAppointmentOccurrence(db, taskID, occurrence.dayID)!)
    const invitedByName = adjusted.options.recipients.user?.map(Number) ?? []
    const known = [...answersOf(db, occurrence).keys()].filter(
      userID => still.includes(userID) || !invited.includes(userID),
    )
    const added = still.filter(userID => !invited.includes(userID) || invitedByName.includes(userID))
    storeInvited(db, occurrence, [...known, ...added])
  }
  db.update('appointments', taskID, { isDraft: adjusted.isDraft ? 1 : 0 })
  db.insert('appointmentEdits', { taskID, userID: author.userID, createTime: unixNow() })
  const changed = findAppointmentOccurrence(db, taskID, occurrence.dayID)!
  removeObservers(db, changed)
  const { people, others } = serializeContent(db, changed)
  const hasOnlyNewGuests = others === content.others
  if (!adjusted.isTemplate && !(hasOnlyNewGuests && people === content.people)) {
    notifyOfSave(db, changed, author.userID, { before, mode, answers, hasOnlyNewGuests }, isWanted)
  }
  return changed
}
