import type { EditMode } from '../../../api/taskEditing.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { filesIn, handOnFiles, takeUploads } from '../../entries/files/attachments.ts'
import { dayIDOf } from '../series/dayIDs.ts'
import { repeats } from '../series/series.ts'
import { keepInvited } from './answering.ts'
import { takeNumbers } from './numbers.ts'
import { observersOf, participantsOf, withParticipants } from './people.ts'
import { answersOf, filesOfVersion, findDay, optionsOf, readDays, withoutText, type AppointmentDay } from './rows.ts'
import type { Wish } from './saving.ts'
import { appointmentSeries } from './series.ts'
import { askAgain, asksPeople, daysApart, isMoved, isOver, missedBy, tellOfCut } from './tell.ts'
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

/** Of which day people are told when this one changes: where it stays over, of the first to come that changes with it. */
export function dayToTell(db: Database, day: AppointmentDay, { moments }: Wish, mode: EditMode): AppointmentDay {
  const staysOver = isOver(day) && isOver(moments)
  const [next = day] = mode === 'future' && staysOver ? readDays(db, appointmentSeries.nextOf(db, day)) : []
  return next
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
  const invited = participantsOf(db, day)
  const next = dayToTell(db, day, wish, mode)
  const first = { day: next, people: participantsOf(db, next) }
  const later = mode === 'future' ? withParticipants(db, daysApart(db, day)) : []
  // Where nobody is asked, all are to come.
  const already = optionsOf(next).hasParticipation ? [...first.people, next.createrID, ...observersOf(db, next)] : []
  let lost: ReturnType<typeof missedBy> = []
  const versionID = writeVersion(db, taskID, wish, { createrID, createTime }, former)
  handOnFiles(db, author, [filesOfVersion(day.versionID)], [filesOfVersion(versionID)])
  db.update('appointmentDays', eventID, { versionID, ...wish.moments }, 'eventID')
  const changed = () => findDay(db, taskID, day.dayID)!
  appointmentSeries.change(db, changed(), before, wish, mode, dayIDs => {
    const days = dayIDs.map(dayID => findDay(db, taskID, dayID, withoutText)!)
    lost = missedBy(db, days, new Set(already))
  })
  if (day.isKept) {
    // Whoever has joined a group since wasn't there, unless somebody names her now.
    const still = participantsOf(db, changed())
    const named = wish.options.recipients.user?.map(Number) ?? []
    const known = [...answersOf(db, day).keys()].filter(userID => still.includes(userID) || !invited.includes(userID))
    const added = still.filter(userID => !invited.includes(userID) || named.includes(userID))
    keepInvited(db, day, [...known, ...added])
  }
  const were = new Map([first, ...later].map(one => [one.day.eventID, one]))
  const all = withParticipants(db, readDays(db, [...were.keys()]))
  const moved = all.flatMap(({ day: now, people }) => {
    const former = were.get(now.eventID)!
    if (!isMoved(former.day, now) || !asksPeople(now)) return []
    // Who is new to it is invited, and who has been taken off has nothing to answer.
    const invited = new Set(former.people)
    return [{ day: now, former: former.day, people: people.filter(userID => invited.has(userID)) }]
  })
  askAgain(db, moved, all, author.userID, mode)
  tellOfCut(db, changed(), lost, author.userID)
  db.update('appointments', taskID, { isDraft: wish.isDraft ? 1 : 0 })
  db.insert('appointmentEdits', { taskID, userID: author.userID, createTime: unixNow() })
  return changed()
}
