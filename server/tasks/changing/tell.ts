import type { NotificationFlag } from '../../../api/tasks/tasks.ts'
import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import { activeOf, entryState, isOpen, type Recipient } from '../../../api/tasks/taskStates.ts'
import type { Database } from '../../core/data/database.ts'
import { isDeed, ofDeadlines, type Action } from '../../entries/telling/actions.ts'
import { tellOfEnd } from '../../entries/notifications/gone.ts'
import {
  activity,
  ask,
  askNoLonger,
  notify,
  tellNoLonger,
  tellOfHeir,
  tellOnNextDay,
} from '../../entries/telling/happenings.ts'
import { beginning } from '../../entries/richText.ts'
import { answerersOf, dispatchersOf, handedOnBy } from '../people.ts'
import { headOf, optionsOf, placeOfDay, readDays, recipientsOf, workOf, type DayRow } from '../rows.ts'
import { mayRead } from '../rights.ts'
import { goesOn } from '../series/series.ts'
import { takenIn } from '../actions.ts'
import { daysAgo, isOver } from './days.ts'
import { taskSeries } from './series.ts'

/**
 * Who hears what when somebody takes a step, changes an entry, or comes into a group: that is the difference between whom it
 * concerned before and whom it concerns now.
 *
 * - Whose turn it is to do something that she hadn't to do before is asked, also if she has muted the entry. What she had to
 *   do before and needn't any more goes from her bell.
 * - Whoever has lost it altogether hears that, or finds nothing of it.
 * - Everybody else whom it concerns is told, as far as its author wants that.
 */
export interface Involved {
  day: DayRow
  /** Somebody changes all later days with this one. */
  isOfAllLater: boolean
  /** Who has to do any of those. */
  later: number[]
  /** Who hands it out as long as that is to be done, and then who has it. */
  people: number[]
  /** Those of them who still have a part in it. */
  partakers: number[]
  turns: Map<number, 'handOut' | 'do' | 'judge'>
}

/** Who has to do one of the days that follow in a series. */
const peopleLater = (db: Database, { taskID, planned }: DayRow) =>
  db
    .all<{ userID: number }>(
      `SELECT DISTINCT userID FROM taskDays JOIN taskRecipients USING (eventID)
       WHERE taskID = ? AND planned > ? AND taskDays.state NOT IN ('inDispatch', 'done')
         AND taskRecipients.state NOT IN ('inactive', 'inEvaluation', 'done')`,
      taskID,
      planned,
    )
    .map(({ userID }) => userID)

export function involvedIn(db: Database, day: DayRow, mode?: EditMode): Involved {
  const isOfAllLater = mode === 'future' && goesOn(day)
  const common = { day, isOfAllLater, later: isOfAllLater ? peopleLater(db, day) : [] }
  const work = workOf(day, recipientsOf(db, [day.eventID]))
  if (work.inDispatch) {
    const people = dispatchersOf(db, day)
    return { ...common, people, partakers: people, turns: new Map(people.map(person => [person, 'handOut'])) }
  }
  const active = activeOf(work)
  // Once one of several has done it, the others have no part in it any more, but for who was at it, too.
  const isOver = work.finishType === 'one' && ['inEvaluation', 'done'].includes(entryState(work))
  const isAtIt = ({ state }: Recipient) => state === 'inProcess' || (work.needsAcception && state === 'inProgress')
  const partakers = active.filter(one => !isOver || !isOpen(one) || isAtIt(one))
  const isTaken = takenIn(work)
  const toDo = isOver ? [] : active.filter(one => isOpen(one) && !isTaken(one))
  const judges = active.some(one => one.state === 'inEvaluation') ? answerersOf(db, day) : []
  return {
    ...common,
    people: active.map(one => one.userID),
    partakers: partakers.map(one => one.userID),
    turns: new Map([
      ...judges.map(person => [person, 'judge'] as const),
      ...toDo.map(one => [one.userID, 'do'] as const),
    ]),
  }
}

/** Who has to hand it out or to do it, as long as nobody else is at it. */
export const peopleToDo = (db: Database, day: DayRow): number[] =>
  [...involvedIn(db, day).turns].flatMap(([person, turn]) => (turn === 'judge' ? [] : person))

type Occasion = NotificationFlag extends `${infer Word}${'Creater' | 'Recipient' | 'Subscriber'}` ? Word : never

/** Everybody but the creator hears of a new entry, and all hear of everything else, unless it was said otherwise. */
const isWanted = (day: Pick<DayRow, 'options'>, flag: NotificationFlag) =>
  optionsOf(day).notificationConfig[flag] ?? flag !== 'createCreater'

export const subscribersOf = (db: Database, { taskID, dayID }: Pick<DayRow, 'taskID' | 'dayID'>) =>
  db
    .all<{ userID: number }>(
      "SELECT userID FROM entryReaders WHERE kind = 'task' AND entryID = ? AND dayID = ? AND isObserver = 1",
      taskID,
      dayID,
    )
    .map(({ userID }) => userID)

/** Who hears of it when this happens to an entry. */
export const peopleToTell = (db: Database, { day, partakers }: Involved, occasion: Occasion): number[] => [
  ...(isWanted(day, `${occasion}Creater`) ? answerersOf(db, day) : []),
  ...(isWanted(day, `${occasion}Recipient`) ? partakers : []),
  ...(isWanted(day, `${occasion}Subscriber`) ? subscribersOf(db, day) : []),
]

const entryOf = (day: DayRow) => ({ ...placeOfDay(day), quorlID: day.quorlID })

function without(people: number[], others: number[]): number[] {
  const known = new Set(others)
  return people.filter(person => !known.has(person))
}

/** Ends what people were asked to do before, and needn't any more. Gives those whose turn it is now. */
function takeTurns(db: Database, now: Involved, before: Involved): number[] {
  const onlyIn = (one: Involved, other: Involved) =>
    [...one.turns].flatMap(([person, turn]) => (other.turns.get(person) === turn ? [] : person))
  const people = onlyIn(before, now)
  askNoLonger(db, placeOfDay(now.day), { people })
  // It is due for those alone who still have to do something. Who has judged one's part still waits for the others.
  tellNoLonger(db, placeOfDay(now.day), { people: toDo(before, people), actions: ofDeadlines })
  return onlyIn(now, before)
}

interface News {
  action: Action
  /** Who did it. */
  userID: number
  /** Markup. */
  text?: string
  /** Whether this person may read the text, when it isn't for everybody. */
  isFor?: (userID: number) => boolean
  /** Of several who each do it, the only one whom it concerns. */
  onlyTo?: number
  hasWaited?: boolean
}

/** Tells people, of whom some have to act now, and writes what happened into the stream of the quorl. */
export function tell(
  db: Database,
  day: DayRow,
  { action, userID, text = '', isFor, hasWaited }: News,
  people: number[],
  asked: number[] = [],
) {
  const happening = { entry: entryOf(day), action, userID, hasWaited, text: beginning(text) }
  // That something was wrong is private, too, where each has answers of her own.
  const isHers = isDeed(action) && optionsOf(day).finishType === 'all'
  const silent = { ...happening, action: isHers ? 'do' : action, text: '' }
  for (const [mayRead, some] of Map.groupBy(people, person => !isFor || isFor(person))) {
    const news = mayRead ? happening : silent
    const others = without(some, asked)
    ask(db, news, without(some, others))
    notify(db, news, others)
  }
  activity(db, isFor ? silent : happening)
}

/**
 * Somebody takes an entry a step further, and `takeStep` gives what is told of it. Those who have to act now learn it, and
 * those who needn't any more, or have nothing to do with it any more, find nothing of it in their bells.
 */
export function tellOfStep(db: Database, day: DayRow, takeStep: () => News) {
  const before = involvedIn(db, day)
  const told = peopleToTell(db, before, 'stateChange')
  const news = takeStep()
  const now = involvedIn(db, readDays(db, [day.eventID])[0]!)
  const still = [...peopleToTell(db, now, 'stateChange'), ...now.turns.keys()]
  tellNoLonger(db, placeOfDay(day), { people: without(told, still) })
  const asked = takeTurns(db, now, before)
  const { onlyTo } = news
  const concerned = onlyTo ? { ...now, partakers: now.partakers.filter(person => person === onlyTo) } : now
  // What is left to be done is for whoever has passed it on: its author may only have reported it.
  const givers = news.text && isDeed(news.action) ? handedOnBy(db, day) : []
  const listeners = givers.filter(person => mayRead(db, day, person) && (news.isFor?.(person) ?? true))
  tell(db, now.day, news, [...new Set([...peopleToTell(db, concerned, 'stateChange'), ...asked, ...listeners])], asked)
}

/** Those of them who are to hand it out or to do it. */
const toDo = ({ turns }: Involved, people: number[]) => people.filter(person => turns.get(person) !== 'judge')

const assignment = ({ state }: DayRow): Action => (state === 'inDispatch' ? 'dispatchable' : 'assign')

/**
 * A group has other people now. What isn't for today is found in one's lists: of that only those hear who had it before, or
 * get it since nobody is left to hand it out.
 */
export function tellOfRegrouping(db: Database, before: Involved, hadIt: number[], isNews: boolean) {
  const now = involvedIn(db, readDays(db, [before.day.eventID])[0]!)
  const { day } = now
  const asked = toDo(now, takeTurns(db, now, before))
  if (!isNews || !asked.length) return
  const isStillTheirs = day.state === 'inDispatch' && before.people.some(person => now.people.includes(person))
  const isReleased = before.day.state === 'inDispatch' && !isStillTheirs
  const isForAll = isReleased || daysAgo(db, day) === 0
  const wanted = new Set(peopleToTell(db, now, 'create'))
  const people = asked.filter(person => wanted.has(person) && (isForAll || hadIt.includes(person)))
  const news = { entry: entryOf(day), userID: day.createrID, text: beginning(day.text) }
  // Her own may be left to her, too, by the last one who handed it out.
  ask(db, { ...news, action: assignment(day), isOld: day.state === 'inDispatch' }, people)
}

/** A day goes its own way, for these people: what they haven't seen yet of its series stands on the next one. */
export function leaveSeries(db: Database, day: DayRow, isOff = (_userID: number, _next: DayRow) => true) {
  const [next] = readDays(db, taskSeries.nextOf(db, day))
  if (!next) return
  const people = peopleToDo(db, next).filter(person => isOff(person, next))
  tellOnNextDay(db, placeOfDay(day), { dayID: next.dayID, text: beginning(next.text), people })
}

/**
 * It is off. Whoever has heard of it, and would still have to do something, doesn't go there for nothing. Of several days
 * of a series each hears once, for the first that was hers: those in `told` have heard already.
 */
export function tellOfDeletion(
  db: Database,
  days: DayRow[],
  userID: number,
  { told = new Set<number>(), mode = 'onlyMe' }: { told?: Set<number>; mode?: EditMode } = {},
) {
  for (const day of days) {
    if (day.state === 'done' || day.isTemplate) continue
    const doers = isOver(db, day) ? [] : involvedIn(db, day).turns.keys()
    const people = [...doers, day.createrID].filter(person => !told.has(person))
    tellOfEnd(db, placeOfDay(day), mode === 'future' && goesOn(day) ? 'callOffAll' : 'callOff', userID, people)
    for (const person of people) told.add(person)
    if (mode === 'onlyMe') leaveSeries(db, day)
  }
}

/** Tells of a new or changed entry: those who are new to it learn that they have something to do. */
export function tellOfSave(db: Database, day: DayRow, userID: number, former?: Involved, isWanted = true) {
  const now = involvedIn(db, day, former?.isOfAllLater ? 'future' : 'onlyMe')
  // What is new was nobody's before.
  const before = former ?? { ...now, people: [], turns: new Map() }
  const { createrID } = day
  const action = former ? 'edit' : 'add'
  const news = { entry: entryOf(day), userID, text: beginning(day.text) }
  activity(db, { ...news, action })
  // Of all days that change, somebody may have given back only this one.
  const concerned = { ...now, partakers: [...now.partakers, ...without(now.later, before.people)] }
  // Whoever answers for it hears of each change by others.
  const told = new Set([...peopleToTell(db, concerned, 'create'), createrID])
  const asked = toDo(now, takeTurns(db, now, before)).filter(person => told.has(person))
  ask(db, { ...news, action: assignment(day) }, asked)
  const heirs = tellOfHeir(db, news, createrID, before.day.createrID)
  // Of a series somebody else may have taken only this day.
  const hadIt = before.isOfAllLater ? [...before.people, ...without(before.later, now.later)] : before.turns.keys()
  const lost = without([...hadIt, before.day.createrID], [...now.people, ...now.turns.keys(), createrID])
  const lostAll = before.isOfAllLater ? without(lost, now.later) : []
  tellOfEnd(db, placeOfDay(day), 'takeOffAll', userID, lostAll, headOf(before.day))
  tellOfEnd(db, placeOfDay(day), 'takeOff', userID, without(lost, lostAll), headOf(before.day))
  if (!isWanted) return
  const change = now.isOfAllLater ? 'editAll' : action
  notify(db, { ...news, action: change }, without([...told], [...asked, ...heirs]))
}
