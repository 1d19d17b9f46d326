import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { closeToFollowers } from '../../entries/readers.ts'
import { filesIn } from '../../entries/files/attachments.ts'
import { takeUploads } from '../../entries/files/takeUploads.ts'
import { dayIDOf } from '../series/dayIDs.ts'
import { repeats } from '../series/series.ts'
import { keepInvited } from './answering.ts'
import { takeNumbers } from './numbers.ts'
import { participantsOf } from './people.ts'
import { answersTo, pictureOf, wordsOf } from './picture.ts'
import { mayRead } from './rights.ts'
import { answersOf, filesOfVersion, findDay, optionsOf, placeOfDay, type AppointmentDay } from './rows.ts'
import type { Wish } from './saving.ts'
import { appointmentSeries } from './series.ts'
import { tellOfSave } from './tell.ts'
import { isMoved, timesOf } from './times.ts'
import { passFiles, writeVersion } from './versions.ts'

interface Author {
  userID: number
  ticket?: string | null
}

/** Keeps a new appointment, and gives its first day. To be called in a transaction. */
export function createAppointment(db: Database, quorlID: number, wish: Wish, author: Author): AppointmentDay {
  const taskID = takeNumbers(db, 'tasks')
  const versionID = writeVersion(db, taskID, wish, { createrID: author.userID, createTime: unixNow() })
  takeUploads(db, { ...author, isHidden: wish.isTemplate }, filesOfVersion(versionID))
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

/** All that a form can change of it: whom it is for, and all else. */
function contentOf(db: Database, day: AppointmentDay) {
  const { recipients, observers, ...options } = optionsOf(day)
  const files = filesIn(db, filesOfVersion(day.versionID)).map(file => file.content ?? file.ID)
  return {
    people: JSON.stringify([recipients, observers]),
    others: JSON.stringify([wordsOf({ ...day, options: JSON.stringify(options) }), files]),
  }
}

/** Whoever follows one of its days may no longer read it. */
function closeDays(db: Database, { taskID }: AppointmentDay) {
  const followed = db.all<{ dayID: number }>(
    "SELECT DISTINCT dayID FROM entryReaders WHERE kind = 'calendar' AND entryID = ? AND isObserver = 1",
    taskID,
  )
  for (const day of followed.flatMap(({ dayID }) => findDay(db, taskID, dayID) ?? [])) {
    closeToFollowers(db, placeOfDay(day), userID => mayRead(db, day, userID))
  }
}

/** Changes an appointment as a form says, and tells of it. To be called in a transaction. */
export function changeAppointment(
  db: Database,
  day: AppointmentDay,
  said: Wish,
  author: Author,
  mode: EditMode,
  createrID: number,
  isWanted = true,
): AppointmentDay {
  const { taskID, eventID, createTime } = day
  // In the night in which the clocks go forward, a form shows another hour than the one that is meant.
  const isAsItWas = said.isAllDay === day.isAllDay && !isMoved(day, said.moments)
  const wish = isAsItWas ? { ...said, ...timesOf(day) } : said
  // The other days of a series keep what they say.
  const former = repeats(day) ? undefined : day.versionID
  const files = filesIn(db, filesOfVersion(day.versionID))
  const invited = participantsOf(db, day)
  const [content, before] = [contentOf(db, day), pictureOf(db, day)]
  // A change of one day takes no others from anybody.
  const answers = answersTo(db, mode === 'future' ? before : [day])
  const versionID = writeVersion(db, taskID, wish, { createrID, createTime }, former)
  passFiles(db, day.versionID, versionID, day, mode)
  const isHidden = wish.isTemplate
  takeUploads(db, { ...author, isHidden }, filesOfVersion(versionID), '', [filesOfVersion(day.versionID)])
  db.update('appointmentDays', eventID, { versionID, ...wish.moments }, 'eventID')
  appointmentSeries.change(db, findDay(db, taskID, day.dayID)!, { ...day, files }, wish, mode)
  if (day.isKept) {
    // Whoever has joined a group since wasn't there, unless somebody names her now.
    const still = participantsOf(db, findDay(db, taskID, day.dayID)!)
    const named = wish.options.recipients.user?.map(Number) ?? []
    const known = [...answersOf(db, day).keys()].filter(userID => still.includes(userID) || !invited.includes(userID))
    const added = still.filter(userID => !invited.includes(userID) || named.includes(userID))
    keepInvited(db, day, [...known, ...added])
  }
  db.update('appointments', taskID, { isDraft: wish.isDraft ? 1 : 0 })
  db.insert('appointmentEdits', { taskID, userID: author.userID, createTime: unixNow() })
  const changed = findDay(db, taskID, day.dayID)!
  closeDays(db, changed)
  const { people, others } = contentOf(db, changed)
  const isOfPeople = others === content.others
  if (!wish.isTemplate && !(isOfPeople && people === content.people)) {
    tellOfSave(db, changed, author.userID, { before, mode, answers, isOfPeople }, isWanted)
  }
  return changed
}
