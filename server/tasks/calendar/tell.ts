import type { EditMode } from '../../../api/taskEditing.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import type { Action } from '../../entries/actions.ts'
import { tellOfEnd, tellWhoKnew } from '../../entries/gone.ts'
import { activity, ask, notify, tellNoLonger, tellOfHeir, tellOnNextDay } from '../../entries/happenings.ts'
import { beginning } from '../../entries/richText.ts'
import { goesOn } from '../series/series.ts'
import { marksOf, observersOf, participantsOf, type withParticipants } from './people.ts'
import {
  answersOf,
  findDay,
  headOf,
  optionsOf,
  placeOfDay,
  readDays,
  withoutText,
  type AppointmentDay,
} from './rows.ts'
import { appointmentSeries } from './series.ts'
import type { Moments } from './times.ts'

const entryOf = (day: AppointmentDay) => ({ ...placeOfDay(day), quorlID: day.quorlID })

/** What those are told who are to come, as long as they are and it isn't over. */
export const forGuests: Action[] = ['invite', 'move', 'moveAll', 'remind', 'start']

/** Who hears when somebody creates, changes or comments on an appointment. */
export function peopleToTell(db: Database, day: AppointmentDay, occasion: 'create' | 'comment'): number[] {
  const { notificationConfig } = optionsOf(day)
  const isWanted = (role: string) =>
    notificationConfig[occasion + role] ?? (role !== 'Creater' || occasion !== 'create')
  return [
    ...(isWanted('Creater') ? [day.createrID] : []),
    ...(isWanted('Recipient') ? participantsOf(db, day) : []),
    ...(isWanted('Subscriber') ? observersOf(db, day) : []),
  ]
}

export const isMoved = (before: Moments, { startTime, endTime }: Moments) =>
  before.startTime !== startTime || before.endTime !== endTime

export const isOver = ({ endTime }: Moments) => endTime <= unixNow()

/** Whether people are to say if they come. */
export const asksPeople = (day: AppointmentDay) => optionsOf(day).hasParticipation && !day.isTemplate && !isOver(day)

/** `day` is as it was: it may have been moved behind the next one. */
function leaveSeries(db: Database, day: AppointmentDay, isOff = (_userID: number, _next: AppointmentDay) => true) {
  const [next] = readDays(db, appointmentSeries.nextOf(db, day))
  if (!next) return
  const people = participantsOf(db, next).filter(person => isOff(person, next))
  tellOnNextDay(db, placeOfDay(day), placeOfDay(next), people)
}

/** Whether others behind it say the same, and so are for the same people. */
const isSharedLater = (db: Database, { versionID, begins }: AppointmentDay) =>
  !!db.get('SELECT 1 FROM appointmentDays WHERE versionID = ? AND begins > ?', versionID, begins)

/**
 * Who could come at the former time may not be able to now. Whoever moves it knows the new one, and whoever answers for it
 * needn't read any more who would have come. Of a series each hears once.
 */
export function askAgain(
  db: Database,
  moved: { day: AppointmentDay; former: AppointmentDay; people: number[] }[],
  all: ReturnType<typeof withParticipants>,
  userID: number,
  mode: EditMode,
) {
  const asked = new Set<number>()
  const inOrder = (one: { day: AppointmentDay }, other: { day: AppointmentDay }) => one.day.begins - other.day.begins
  // Somebody may be invited to one of them only.
  const last = new Map<number, number>()
  for (const { day, people } of moved.length ? all.toSorted(inOrder) : []) {
    for (const person of people) last.set(person, day.begins)
  }
  for (const { day, former, people } of moved.toSorted(inOrder)) {
    const entry = entryOf(day)
    db.run('DELETE FROM appointmentAnswers WHERE eventID = ? AND userID != ?', day.eventID, userID)
    tellNoLonger(db, entry, { people: [day.createrID], actions: ['accept', 'maybe', 'deny'] })
    if (mode === 'onlyMe') leaveSeries(db, former)
    // The same was asked of them for the former time.
    tellNoLonger(db, entry, { people, actions: ['invite', 'move', 'moveAll'] })
    const left = people.filter(person => !asked.has(person))
    const isShared = isSharedLater(db, day)
    for (const [isOfAllLater, some] of Map.groupBy(left, person => isShared || last.get(person)! > day.begins)) {
      ask(db, { entry, action: isOfAllLater ? 'moveAll' : 'move', userID }, some)
    }
    for (const person of left) asked.add(person)
  }
}

/** Those who follow it, but for who has muted it. `observers` follow all days that say the same. */
function followersOf(db: Database, day: AppointmentDay, observers: number[] = []) {
  const marks = marksOf(db, day)
  const muted = new Set(marks.flatMap(one => (one.isIgnorer ? one.userID : [])))
  const own = marks.flatMap(one => (one.isObserver ? one.userID : []))
  return [...observers, ...own].filter(person => !muted.has(person))
}

/** Behind this day, those that say something else for the first time, on which somebody has answered, or that somebody follows. */
export const daysApart = (db: Database, { taskID, eventID, begins }: AppointmentDay) =>
  readDays(
    db,
    db
      .all<{ eventID: number }>(
        `SELECT eventID FROM appointmentDays AS day
         WHERE taskID = ?1 AND eventID != ?2 AND endTime > ?3 AND (
           eventID IN (SELECT eventID FROM (
             SELECT eventID, min(begins) FROM appointmentDays
             WHERE taskID = ?1 AND begins > ?4 AND endTime > ?3 GROUP BY versionID))
           OR EXISTS (SELECT 1 FROM appointmentAnswers WHERE eventID = day.eventID)
           OR dayID IN (SELECT dayID FROM entryReaders WHERE kind = 'calendar' AND entryID = ?1 AND isObserver = 1))
         ORDER BY begins`,
        taskID,
        eventID,
        unixNow(),
        begins,
      )
      .map(one => one.eventID),
  )

/**
 * Whom days concern that go, each with the first to which she would have come, or that she follows. Those who know of it
 * `already` miss only a day for which they have answered.
 */
export function missedBy(db: Database, days: AppointmentDay[], already = new Set<number>()) {
  const told = new Set<number>()
  const isLeft = (person: number) => !told.has(person)
  const isNew = (person: number) => !already.has(person)
  // The days of a series share what they say. Most people have heard with the first, and aren't looked at again.
  const chosen = new Map<number, { knowing: Set<number>; invited: number[]; observers: number[] }>()
  return days.flatMap(day => {
    if (isOver(day) || day.isTemplate) return []
    const { versionID } = day
    if (!chosen.has(versionID)) {
      const all = participantsOf(db, day)
      const knowing = new Set(all.filter(person => already.has(person)))
      chosen.set(versionID, { knowing, invited: all.filter(isNew), observers: observersOf(db, day).filter(isNew) })
    }
    const { knowing, invited, observers } = chosen.get(versionID)!
    const answered = knowing.size ? [...answersOf(db, day).keys()].filter(person => knowing.has(person)) : []
    const possible = [...invited, ...answered]
    const coming = possible.length ? comingTo(db, day, possible) : []
    const creater = [day.createrID].filter(isNew)
    const people = [...coming, ...creater, ...followersOf(db, day, observers)].filter(isLeft)
    for (const person of people) {
      told.add(person)
      knowing.delete(person)
    }
    chosen.set(versionID, { knowing, invited: invited.filter(isLeft), observers: observers.filter(isLeft) })
    return people.length ? [{ day, people }] : []
  })
}

/** What was made in silence concerns only those who have found it. */
function tellerOfLoss(day: AppointmentDay) {
  const { notificationType, notificationConfig } = optionsOf(day)
  return notificationType === 'NONE' || notificationConfig.createRecipient === false ? tellOfEnd : tellWhoKnew
}

/** It is off. Whoever said that she doesn't come has nothing to cross out. */
export function tellOfDeletion(db: Database, days: AppointmentDay[], userID: number, mode: EditMode) {
  for (const { day, people } of missedBy(db, days)) {
    const action = mode === 'future' && goesOn(day) ? 'callOffAll' : 'callOff'
    tellerOfLoss(day)(db, placeOfDay(day), action, userID, people)
    if (mode === 'onlyMe') leaveSeries(db, day)
  }
}

/** A series has lost these days by a change. */
export function tellOfCut(db: Database, series: AppointmentDay, lost: ReturnType<typeof missedBy>, userID: number) {
  for (const { day, people } of lost) {
    const next = db.get<{ begins: number }>(
      'SELECT begins FROM appointmentDays WHERE taskID = ? AND begins >= ? ORDER BY begins LIMIT 1',
      day.taskID,
      day.begins,
    )
    // Another day may have taken its place.
    if (next?.begins === day.begins) continue
    // Whoever was asked hears of the day for which she has answered.
    const isOfAllLater = !next && goesOn(day) && !optionsOf(day).hasParticipation
    const action = isOfAllLater ? 'callOffAll' : 'callOff'
    tellerOfLoss(day)(db, placeOfDay(series), action, userID, people, headOf(day))
  }
}

/** Those who are invited, but for who has said that she doesn't come. */
export function comingTo(db: Database, day: AppointmentDay, invited = participantsOf(db, day)): number[] {
  const answers = answersOf(db, day)
  return invited.filter(userID => answers.get(userID)?.state !== 'denied')
}

/** How an appointment was before its change. */
export function before(db: Database, day: AppointmentDay, mode: EditMode) {
  const people = participantsOf(db, day)
  const isOfAllLater = mode === 'future' && goesOn(day)
  const later = isOfAllLater ? daysApart(db, day) : []
  // Who can't come this time may have wanted to come later.
  return { day, later, isOfAllLater, people, coming: isOfAllLater ? people : comingTo(db, day, people) }
}

/** What somebody has to know who comes on one day only. */
const concerning = ['title', 'text', 'locationID', 'locExtra', 'startTime', 'endTime'] as const

/** Whoever has been taken off reads of none of its days any more that she would come, or that it has changed. */
function forgetThoseOff(db: Database, taskID: number, people: number[]) {
  const told = db.all<{ dayID: number }>(
    `SELECT DISTINCT dayID FROM notifications
     WHERE kind = 'calendar' AND entryID = ? AND isOpen = 1 AND userID IN (SELECT value FROM json_each(?))`,
    taskID,
    JSON.stringify(people),
  )
  for (const { dayID } of told) {
    const day = findDay(db, taskID, dayID, withoutText)
    if (!day) continue
    const invited = participantsOf(db, day)
    const off = people.filter(person => !invited.includes(person))
    tellNoLonger(db, placeOfDay(day), { people: off, actions: [...forGuests, 'edit', 'editAll'] })
  }
}

/** Tells of a new or changed appointment: those who are new to it learn that they are invited. */
export function tellOfSave(
  db: Database,
  day: AppointmentDay,
  userID: number,
  former?: ReturnType<typeof before>,
  isWanted = true,
) {
  const action = former ? 'edit' : 'add'
  const news = { entry: entryOf(day), userID, text: beginning(day.text) }
  activity(db, { ...news, action })
  const invited = participantsOf(db, day)
  // Whoever answers for it or follows it hears of each change, also where new ones aren't told to her.
  const whoHears = (one: AppointmentDay) => [
    ...peopleToTell(db, one, 'create'),
    ...(former ? [one.createrID, ...observersOf(db, one)] : []),
  ]
  const isNew = (person: number) => !isOver(day) && invited.includes(person) && !former?.people.includes(person)
  const guests = [...new Set(whoHears(day))].filter(isNew)
  ask(db, { ...news, action: 'invite' }, guests)
  const heirs = tellOfHeir(db, news, day.createrID, former?.day.createrID)
  if (former && !isOver(day)) {
    const isOff = (person: number) => !invited.includes(person)
    if (!former.isOfAllLater) leaveSeries(db, former.day, (person, next) => isOff(person) || next.begins < day.begins)
    forgetThoseOff(db, day.taskID, former.people.filter(isOff))
    const hadIt = [...former.coming, former.day.createrID].filter(person => isOff(person) && person !== day.createrID)
    const loss = former.isOfAllLater ? 'takeOffAll' : 'takeOff'
    tellerOfLoss(former.day)(db, placeOfDay(day), loss, userID, hadIt, headOf(former.day))
  }
  if (!isWanted) return
  const told = new Set([...guests, ...heirs])
  const were = new Map(former?.later.map(one => [one.eventID, one]))
  const later = readDays(db, [...were.keys()]).filter(one =>
    concerning.some(name => one[name] !== were.get(one.eventID)![name]),
  )
  const versions = new Set<number>()
  // Whom only later days concern hears of it with her first that has changed.
  for (const one of [day, ...later]) {
    // Days that say the same are for the same people, but for who follows one of them.
    const isAlike = versions.has(one.versionID)
    versions.add(one.versionID)
    const was = one === day ? former?.day : were.get(one.eventID)
    // They are asked whether they come then.
    const asked = !isAlike && was && isMoved(was, one) && asksPeople(one) ? participantsOf(db, one) : []
    for (const person of asked) told.add(person)
    const people = (isAlike ? followersOf(db, one) : whoHears(one)).filter(person => !told.has(person))
    if (!people.length) continue
    const isOfAllLater = one === day ? former?.isOfAllLater && goesOn(day) : !isAlike && isSharedLater(db, one)
    notify(
      db,
      { entry: entryOf(one), action: isOfAllLater ? 'editAll' : action, userID, text: beginning(one.text) },
      people,
    )
    for (const person of people) told.add(person)
  }
}

/** Whoever asked hears who comes; everybody else finds it with the appointment. */
export const tellOfAnswer = (db: Database, day: AppointmentDay, userID: number, action: Action) =>
  notify(db, { entry: entryOf(day), action, userID }, [day.createrID])

export const remind = (db: Database, day: AppointmentDay, userID: number, people: number[]) =>
  ask(db, { entry: entryOf(day), action: 'remind', userID }, people)

/** It begins soon. Whoever has said that she doesn't come needs no reminder. */
export function tellOfStart(db: Database, day: AppointmentDay, roles: string[]) {
  const people = [
    ...(roles.includes('CREATER') ? [day.createrID] : []),
    ...(roles.includes('RECIPIENTS') ? comingTo(db, day) : []),
    ...(roles.includes('SUBSCRIBER') ? observersOf(db, day) : []),
  ]
  notify(db, { entry: entryOf(day), action: 'start', userID: day.createrID }, people)
}
