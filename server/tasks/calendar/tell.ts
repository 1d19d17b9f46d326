import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import type { Database } from '../../core/data/database.ts'
import { minute, unixNow } from '../../core/time/time.ts'
import type { Action } from '../../entries/telling/actions.ts'
import { tellOfEnd, tellWhoKnew } from '../../entries/notifications/gone.ts'
import { activity, ask, notify, tellNoLonger, tellOfHeir, tellOnNextDay } from '../../entries/telling/happenings.ts'
import { beginning } from '../../entries/richText.ts'
import { answerersOf } from '../people.ts'
import { isAskedAgain, newsOf, pairsOf, type Change, type News, type Pair } from './news.ts'
import { observersOf, participantsOf } from './people.ts'
import { answersTo, pictureOf, wordsOf, type PictureDay } from './picture.ts'
import { answersOf, headOf, optionsOf, placeOfDay, type AppointmentDay } from './rows.ts'
import { isOver } from './times.ts'

const entryOf = (day: AppointmentDay) => ({ ...placeOfDay(day), quorlID: day.quorlID })

/** What those are told who are to come, as long as they are and it isn't over. */
export const forGuests: Action[] = ['invite', 'move', 'moveAll', 'remind', 'start']
const ofAnswers: Action[] = ['accept', 'maybe', 'deny']
const ofLosses: Action[] = ['callOff', 'callOffAll', 'takeOff', 'takeOffAll']

/** Who hears when somebody comments on an appointment. */
export function peopleToTell(db: Database, day: AppointmentDay): number[] {
  const { commentCreater = true, commentRecipient = true, commentSubscriber = true } = optionsOf(day).notificationConfig
  return [
    ...(commentCreater ? [day.createrID] : []),
    ...(commentRecipient ? participantsOf(db, day) : []),
    ...(commentSubscriber ? observersOf(db, day) : []),
  ]
}

/**
 * A day goes its own way: what people were told there of the whole series, and haven't read, stands on the next that is theirs,
 * unless this one still comes first for them.
 */
function handOn(db: Database, pair: Pair, after: PictureDay[], mode: EditMode) {
  const { was, now } = pair
  const later = after.filter(next => next.begins > was!.begins && next.eventID !== was!.eventID)
  const handed = new Set<number>()
  for (const [next] of Map.groupBy(later, day => day.people).values()) {
    const isBehind = mode === 'onlyMe' && now && (isAskedAgain(pair) || next!.begins < now.begins)
    const people = [...next!.people.invited].filter(
      userID => !handed.has(userID) && (isBehind || !now?.people.invited.has(userID)),
    )
    for (const userID of people) handed.add(userID)
    const { dayID, text } = next!
    if (people.length) tellOnNextDay(db, placeOfDay(was!), { dayID, text: beginning(text), people })
  }
}

/** The hour of one of its reminders has passed: no other would take the place of what people have. */
const beginsSoon = ({ begins, settings }: PictureDay) =>
  Object.values(settings.reminder).some(minutes => begins - Number(minutes) * minute <= unixNow())

/** What was said of a day that is at another time now, or somebody else's, isn't true any more. */
function forgetFormer(db: Database, pairs: Pair[], { taskID }: AppointmentDay, userID: number) {
  const open = db.all<{ dayID: number }>(
    "SELECT DISTINCT dayID FROM notifications WHERE kind = 'calendar' AND entryID = ? AND isOpen = 1",
    taskID,
  )
  const dayIDs = new Set(open.map(({ dayID }) => dayID))
  for (const pair of pairs) {
    const { was, now } = pair
    if (!was || !now || !dayIDs.has(now.dayID)) continue
    const off = [...was.people.invited].filter(person => !now.people.invited.has(person))
    if (off.length) {
      tellNoLonger(db, placeOfDay(now), { people: off, actions: [...forGuests, 'edit', 'editAll'] })
      tellNoLonger(db, placeOfDay(now), { doers: off, actions: ofAnswers })
    }
    if (!beginsSoon(now)) tellNoLonger(db, placeOfDay(now), { actions: ['start'] })
    if (isAskedAgain(pair)) tellNoLonger(db, placeOfDay(now), { actions: [...ofAnswers, 'invite', 'move', 'moveAll'] })
  }
  // Whoever moves it knows the new time.
  db.run(
    'DELETE FROM appointmentAnswers WHERE userID != ? AND eventID IN (SELECT value FROM json_each(?))',
    userID,
    JSON.stringify(pairs.filter(isAskedAgain).map(({ now }) => now!.eventID)),
  )
}

/** What was made in silence concerns only those who have found it. */
function tellerOfLoss({ day, hasAnswered }: News) {
  const { notificationType, notificationConfig } = day.settings
  const isSilent = notificationType === 'NONE' || notificationConfig.createRecipient === false
  return isSilent && !hasAnswered ? tellOfEnd : tellWhoKnew
}

/** `there` is a day that can still be found. */
function send(db: Database, all: News[], there: AppointmentDay, userID: number, isWanted = true) {
  for (const news of Map.groupBy(
    all,
    ({ action, day, hasAnswered }) => `${action} ${day.eventID} ${hasAnswered}`,
  ).values()) {
    const { action, day } = news[0]!
    const people = news.map(one => one.userID)
    const happening = { entry: entryOf(day), action, userID, text: beginning(day.text) }
    if (ofLosses.includes(action)) tellerOfLoss(news[0]!)(db, placeOfDay(there), action, userID, people, headOf(day))
    else if (forGuests.includes(action)) ask(db, happening, people)
    else if (isWanted) notify(db, happening, people)
  }
}

/** An appointment before somebody has changed it. */
export interface Former extends Pick<Change, 'mode' | 'answers' | 'isOfPeople'> {
  before: PictureDay[]
}

/** Tells of a new or changed appointment. */
export function tellOfSave(db: Database, day: AppointmentDay, userID: number, former?: Former, isWanted = true) {
  const { before, ...said } = former ?? { before: [], mode: 'future' as const, answers: new Map() }
  const after = pictureOf(db, day)
  const pairs = pairsOf(before, after)
  const saved = pairs.find(({ now }) => now?.eventID === day.eventID)!
  // Where it is over, the first to come that has changed with it speaks for all.
  const speaksFor = ({ was, now }: Pair) => now && (!was || wordsOf(was) !== wordsOf(now))
  const head = pairs.find(one => one === saved || (isOver(day) && said.mode === 'future' && speaksFor(one)))!
  const news = { entry: entryOf(head.now!), userID, text: beginning(head.now!.text) }
  if (former) handOn(db, saved, after, said.mode)
  forgetFormer(db, pairs, day, userID)
  activity(db, { ...news, action: former ? 'edit' : 'add' })
  const heirs = tellOfHeir(db, news, head.now!.createrID, head.was?.createrID)
  send(db, newsOf({ ...said, pairs, head, heirs }), day, userID, isWanted)
}

/** To be called while the days are there that go. */
export function tellOfDeletion(db: Database, day: AppointmentDay, dayIDs: number[], userID: number, mode: EditMode) {
  const before = pictureOf(db, day)
  const gone = before.filter(one => dayIDs.includes(one.dayID))
  const after = before.filter(one => !gone.includes(one))
  const [was] = gone
  if (!was) return
  handOn(db, { was }, after, mode)
  send(db, newsOf({ pairs: pairsOf(before, after), mode, answers: answersTo(db, gone) }), day, userID)
}

/** Whoever asked hears who comes; everybody else finds it with the appointment. What somebody said before is over. */
export function tellOfAnswer(db: Database, day: AppointmentDay, userID: number, action: Action) {
  tellNoLonger(db, placeOfDay(day), { actions: ofAnswers, doers: [userID] })
  notify(db, { entry: entryOf(day), action, userID }, [day.createrID])
}

export const remind = (db: Database, day: AppointmentDay, userID: number, people: number[]) =>
  ask(db, { entry: entryOf(day), action: 'remind', userID }, people)

/**
 * It begins soon, with its author or, where she has left, with somebody who comes. Whoever has said that she doesn't come needs
 * no reminder.
 */
export function tellOfStart(db: Database, day: AppointmentDay, roles: string[]) {
  const answers = answersOf(db, day)
  const coming = participantsOf(db, day).filter(userID => answers.get(userID)?.state !== 'denied')
  const people = [
    ...(roles.includes('CREATER') ? [day.createrID] : []),
    ...(roles.includes('RECIPIENTS') ? coming : []),
    ...(roles.includes('SUBSCRIBER') ? observersOf(db, day) : []),
  ]
  const [host = day.createrID] = answerersOf(db, day).includes(day.createrID) ? [] : coming
  notify(db, { entry: entryOf(day), action: 'start', userID: host }, people)
}
