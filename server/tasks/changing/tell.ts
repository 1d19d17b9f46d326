import type { NotificationFlag } from '../../../api/tasks.ts'
import type { EditMode } from '../../../api/taskEditing.ts'
import { activeOf, entryState, isOpen, type Recipient, type Work } from '../../../api/taskStates.ts'
import type { Database } from '../../core/data/database.ts'
import type { Action } from '../../entries/actions.ts'
import { tellOfEnd } from '../../entries/gone.ts'
import {
  activity,
  ask,
  askNoLonger,
  notify,
  tellNoLonger,
  tellOfHeir,
  tellOnNextDay,
} from '../../entries/happenings.ts'
import { beginning } from '../../entries/richText.ts'
import { answerersOf, dispatchersOf } from '../people.ts'
import { headOf, optionsOf, placeOfDay, readDays, recipientsOf, workOf, type DayRow } from '../reading/rows.ts'
import { goesOn } from '../series/series.ts'
import { takenIn } from './actions.ts'
import { taskSeries } from './series.ts'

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

/** Those who have a part in it: once one of several has done it, the others have none any more. */
function partakersOf(work: Work): Recipient[] {
  const isOver = work.finishType === 'one' && ['inEvaluation', 'done'].includes(entryState(work))
  return activeOf(work).filter(one => !isOver || !isOpen(one))
}

/**
 * Who hears of it when this happens to an entry, or what is said to one of its recipients. What waits to be handed out
 * concerns those who do that, not who may get it.
 */
export function peopleToTell(db: Database, day: DayRow, occasion: Occasion, onlyTo?: number): number[] {
  const work = workOf(day, recipientsOf(db, [day.eventID]))
  const involved = work.inDispatch
    ? dispatchersOf(db, day)
    : partakersOf(work).flatMap(({ userID }) => (!onlyTo || userID === onlyTo ? userID : []))
  return [
    ...(isWanted(day, `${occasion}Creater`) ? answerersOf(db, day) : []),
    ...(isWanted(day, `${occasion}Recipient`) ? involved : []),
    ...(isWanted(day, `${occasion}Subscriber`) ? subscribersOf(db, day) : []),
  ]
}

/** Who has to hand it out or to do it, as long as nobody else is at it. */
export function peopleToDo(db: Database, day: DayRow, work = workOf(day, recipientsOf(db, [day.eventID]))): number[] {
  if (work.inDispatch) return dispatchersOf(db, day)
  const isTaken = takenIn(work)
  return partakersOf(work).flatMap(one => (isOpen(one) && !isTaken(one) ? one.userID : []))
}

/** The same, with whoever has to say whether the result is good. */
export function peopleToAct(db: Database, day: DayRow): number[] {
  const work = workOf(day, recipientsOf(db, [day.eventID]))
  const isToJudge = !work.inDispatch && activeOf(work).some(one => one.state === 'inEvaluation')
  return [...peopleToDo(db, day, work), ...(isToJudge ? answerersOf(db, day) : [])]
}

/** What these people were asked to do, and needn't any more, goes from their bells. */
export function endAsking(db: Database, day: DayRow, asked: number[], toAct = peopleToAct(db, day)) {
  const still = new Set(toAct)
  askNoLonger(db, placeOfDay(day), { people: asked.filter(person => !still.has(person)) })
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
}

const entryOf = (day: DayRow) => ({ ...placeOfDay(day), quorlID: day.quorlID })

/** Tells people, of whom some have to act now, and writes what happened into the stream of the quorl. */
export function tell(
  db: Database,
  day: DayRow,
  { action, userID, text = '', isFor }: News,
  people: number[],
  asked: number[] = [],
) {
  const silent = { entry: entryOf(day), action, userID }
  const happening = { ...silent, text: beginning(text) }
  const readers = isFor ? people.filter(isFor) : people
  const others = people.filter(person => !readers.includes(person))
  for (const [news, some] of [
    [happening, readers],
    [silent, others],
  ] as const) {
    ask(
      db,
      news,
      some.filter(person => asked.includes(person)),
    )
    notify(
      db,
      news,
      some.filter(person => !asked.includes(person)),
    )
  }
  activity(db, isFor ? silent : happening)
}

/**
 * Somebody takes an entry a step further, and `takeStep` gives what is told of it. Those who have to act now learn it, and
 * those who needn't any more, or have nothing to do with it any more, find nothing of it in their bells.
 */
export function tellOfStep(db: Database, day: DayRow, takeStep: () => News) {
  const [told, asked] = [peopleToTell(db, day, 'stateChange'), peopleToAct(db, day)]
  const news = takeStep()
  const [after] = readDays(db, [day.eventID]) as [DayRow]
  const [toTell, toAct] = [peopleToTell(db, after, 'stateChange'), peopleToAct(db, after)]
  const without = (people: number[], others: number[]) => people.filter(person => !others.includes(person))
  tellNoLonger(db, placeOfDay(day), { people: without(told, [...toTell, ...toAct]) })
  endAsking(db, after, asked, toAct)
  const newlyAsked = without(toAct, asked)
  const others = news.onlyTo ? peopleToTell(db, after, 'stateChange', news.onlyTo) : toTell
  tell(db, after, news, [...new Set([...others, ...newlyAsked])], newlyAsked)
}

/** Who has something to do with an entry: at its change, those are new to it who weren't there before. */
export const involvedIn = (db: Database, day: DayRow, mode?: EditMode) => ({
  day,
  isOfAllLater: mode === 'future' && goesOn(day),
  toAct: peopleToAct(db, day),
  people:
    day.state === 'inDispatch'
      ? dispatchersOf(db, day)
      : activeOf(workOf(day, recipientsOf(db, [day.eventID]))).map(({ userID }) => userID),
})

/** A day goes its own way, for these people: what they haven't seen yet of its series stands on the next one. */
export function leaveSeries(db: Database, day: DayRow, isOff = (_userID: number, _next: DayRow) => true) {
  const [next] = readDays(db, taskSeries.nextOf(db, day))
  if (!next) return
  const people = peopleToDo(db, next).filter(person => isOff(person, next))
  tellOnNextDay(db, placeOfDay(day), placeOfDay(next), people)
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
    const people = [...peopleToAct(db, day), day.createrID].filter(person => !told.has(person))
    tellOfEnd(db, placeOfDay(day), mode === 'future' && goesOn(day) ? 'callOffAll' : 'callOff', userID, people)
    for (const person of people) told.add(person)
    if (mode === 'onlyMe') leaveSeries(db, day)
  }
}

/** Tells of a new or changed entry: those who are new to it learn that they have something to do. */
export function tellOfSave(
  db: Database,
  day: DayRow,
  userID: number,
  former?: ReturnType<typeof involvedIn>,
  isWanted = true,
) {
  const action = former ? 'edit' : 'add'
  const news = { entry: entryOf(day), userID, text: beginning(day.text) }
  activity(db, { ...news, action })
  const { createrID } = day
  const { people, toAct } = involvedIn(db, day)
  // Whoever answers for it hears of each change by others.
  const told = new Set([...peopleToTell(db, day, 'create'), ...(former ? [createrID] : [])])
  const asked = toAct.filter(person => people.includes(person) && told.has(person) && !former?.people.includes(person))
  if (former) endAsking(db, day, former.toAct, toAct)
  ask(db, { ...news, action: day.state === 'inDispatch' ? 'dispatchable' : 'assign' }, asked)
  const heirs = tellOfHeir(db, news, createrID, former?.day.createrID)
  const isOff = (person: number) => !people.includes(person) && person !== createrID
  if (former) {
    // Of a series somebody else may have taken only this day.
    const hadIt = [...(former.isOfAllLater ? former.people : former.toAct), former.day.createrID]
    tellOfEnd(
      db,
      placeOfDay(day),
      former.isOfAllLater ? 'takeOffAll' : 'takeOff',
      userID,
      hadIt.filter(isOff),
      headOf(former.day),
    )
  }
  if (!isWanted) return
  notify(
    db,
    { ...news, action: former?.isOfAllLater && goesOn(day) ? 'editAll' : action },
    [...told].filter(person => !asked.includes(person) && !heirs.includes(person)),
  )
}
