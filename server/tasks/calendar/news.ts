import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import type { Action } from '../../entries/telling/actions.ts'
import type { Answers, PictureDay } from './picture.ts'
import { isMoved, isOver } from './times.ts'

/*
 * Who hears of a change to an appointment, and what. It follows from two pictures of its days, one from before the change and one
 * from after it:
 *
 * 1. Of the days that are there, each person hears one thing, with the first of hers for which it is so: that she is invited, that
 *    she is asked anew whether she comes, or else that it has changed. Where her answer is gone, she is asked in any case.
 * 2. Of the days that she has lost she hears one thing, too, with the first of them. But who can't come to any of them has nothing
 *    to cross out, and who hears that the series has changed only those to which she has said that she comes.
 * 3. "And all later dates" is said to her where it is true of her own.
 */

/** What somebody is told of a day. */
export interface News {
  userID: number
  action: Action
  day: PictureDay
  /** She has said whether she comes to what she loses. */
  hasAnswered?: boolean
}

/** A day before the change, and after it. */
export interface Pair {
  was?: PictureDay
  now?: PictureDay
  /** Another one that has taken its place. */
  instead?: PictureDay
}

export interface Change {
  pairs: Pair[]
  mode: EditMode
  /** From before the change. */
  answers: Answers
  /** Of this one people hear whatever has changed. */
  head?: Pair
  /** Nothing has but for who comes: whoever came before needn't hear it. */
  isOfPeople?: boolean
  /** They have heard already that they answer for it now. */
  heirs?: number[]
}

const ofAllLater: Partial<Record<Action, Action>> = {
  edit: 'editAll',
  move: 'moveAll',
  callOff: 'callOffAll',
  takeOff: 'takeOffAll',
}

/** Those that are there, in their order, and then those that are gone. */
export function pairsOf(before: PictureDay[], after: PictureDay[]): Pair[] {
  const were = new Map(before.map(was => [was.eventID, was]))
  const there = new Set(after.map(now => now.eventID))
  const taken = new Map(after.map(now => [now.begins, now]))
  return [
    ...after.map(now => ({ was: were.get(now.eventID), now })),
    ...before.filter(was => !there.has(was.eventID)).map(was => ({ was, instead: taken.get(was.begins) })),
  ]
}

const hasMoved = ({ was, now }: Pair) => !!was && !!now && isMoved(was, now)

export const isAskedAgain = (pair: Pair): boolean =>
  hasMoved(pair) && pair.now!.settings.hasParticipation && !isOver(pair.now!)

/** What somebody has to know who comes on one day only. */
const concerning = ['title', 'text', 'locationID', 'locExtra', 'startTime', 'endTime'] as const

const saysOtherwise = ({ was, now }: Pair) =>
  !!was && !!now && !isOver(was) && concerning.some(name => was[name] !== now[name])

/** Where the same has changed on several days, it has for the same people: the first stands for all. */
const different = <One extends Pair>(pairs: One[]): One[] =>
  [
    ...Map.groupBy(pairs, one =>
      [...[one.was, one.now, one.instead].map(day => day?.people.number), hasMoved(one)].join(),
    ).values(),
  ].map(([first]) => first!)

/** Of the days for the same people the last: whether anything later is hers needn't be asked of each. */
function lastOnes(pairs: Pair[]): PictureDay[] {
  const there = pairs.flatMap(({ now }) => now ?? []).toSorted((one, other) => one.begins - other.begins)
  return [...new Map(there.map(day => [day.people, day])).values()]
}

const isFor = (userID: number, { createrID, people }: PictureDay) => createrID === userID || people.invited.has(userID)
const concerns = (userID: number, day: PictureDay) => isFor(userID, day) || day.people.followers.has(userID)
const concernedBy = ({ createrID, people }: PictureDay) => [createrID, ...people.invited, ...people.followers]

/** Who hears of a day. Whoever answers for it or follows it hears of each change, also where new ones aren't told to her. */
function hearing({ createrID, people, settings }: PictureDay, isNew: boolean) {
  const { createCreater, createRecipient = true, createSubscriber = true } = settings.notificationConfig
  return new Set([
    ...(createCreater || !isNew ? [createrID] : []),
    ...(createRecipient ? people.invited : []),
    ...(createSubscriber || !isNew ? people.followers : []),
  ])
}

function newsOfDays({ pairs, mode, head, isOfPeople, heirs }: Change): News[] {
  const isNew = !pairs.some(one => one.was)
  const [asked, told] = [new Set<number>(), new Set(heirs)]
  const last = lastOnes(pairs)
  return different(pairs).flatMap(pair => {
    const { was, now } = pair
    if (!now) return []
    const saysMore = saysOtherwise(pair)
    const hears = hearing(now, isNew)
    const actionFor = (userID: number) => {
      const isInvited = now.people.invited.has(userID)
      const wasInvited = was?.people.invited.has(userID)
      if (isInvited && wasInvited && isAskedAgain(pair)) return 'move'
      if (!hears.has(userID)) return undefined
      if (isInvited && !wasInvited && !isOver(now)) return 'invite'
      const isAsBefore = isOfPeople && isInvited && wasInvited && userID !== now.createrID
      return saysMore || (pair === head && !isAsBefore) ? (isNew ? 'add' : 'edit') : undefined
    }
    return concernedBy(now).flatMap(userID => {
      const action = actionFor(userID)
      const heard = action === 'move' ? asked : told
      if (!action || heard.has(userID)) return []
      heard.add(userID)
      told.add(userID)
      const isLater = (day: PictureDay) => day.begins > now.begins && concerns(userID, day)
      const isOfAllLater = mode === 'future' && !isOver(now) && last.some(isLater)
      return { userID, action: (isOfAllLater && ofAllLater[action]) || action, day: now }
    })
  })
}

type FormerPair = Pair & { was: PictureDay }

/** Whoever only follows a day does so as long as there is one. */
const isLostTo = (userID: number, { was, now, instead }: FormerPair) => {
  const there = now ?? instead
  return there ? isFor(userID, was) && !isFor(userID, there) : concerns(userID, was)
}

/** Who has lost days that were to come, with these in their order. Thousands may lose the same hundreds. */
function lossesOf(pairs: Pair[]): { people: number[]; lost: FormerPair[] }[] {
  const former = pairs
    .filter((pair): pair is FormerPair => !!pair.was && !isOver(pair.was))
    .toSorted((one, other) => one.was.begins - other.was.begins)
  const kinds = different(former)
  const losers = new Set(kinds.flatMap(pair => concernedBy(pair.was).filter(userID => isLostTo(userID, pair))))
  const alike = Map.groupBy(losers, userID => kinds.map(pair => isLostTo(userID, pair)).join())
  return [...alike.values()].map(people => ({ people, lost: former.filter(pair => isLostTo(people[0]!, pair)) }))
}

/** The `told` have heard that the series changes. */
function newsOfLosses({ pairs, answers }: Change, told: Set<number>): News[] {
  const last = lastOnes(pairs)
  return lossesOf(pairs).flatMap(({ people, lost }) => {
    const answered = lost.filter(({ was }) => answers.has(was.eventID))
    const { was, now } = lost[0]!
    const isHers = now ? isFor : concerns
    const action = now ? 'takeOff' : 'callOff'
    return people.flatMap(userID => {
      const said = ({ was }: FormerPair) => answers.get(was.eventID)?.[userID]
      const comes = (pair: FormerPair) => said(pair) === 'accepted' || said(pair) === 'maybe'
      const knows = !now && told.has(userID) && was.settings.hasParticipation
      const missed = knows ? answered.filter(comes) : lost
      // True of none, too.
      if (missed.every(pair => said(pair) === 'denied')) return []
      const day = missed[0]!.was
      const isOfAllLater = missed.length > 1 && !last.some(one => one.begins > day.begins && isHers(userID, one))
      const hasAnswered = answered.some(said)
      return { userID, action: isOfAllLater ? ofAllLater[action]! : action, day, hasAnswered }
    })
  })
}

export function newsOf(change: Change): News[] {
  const ofDays = newsOfDays(change)
  const told = new Set([...(change.heirs ?? []), ...ofDays.map(one => one.userID)])
  // What is told last stands first.
  return [...newsOfLosses(change, told), ...ofDays]
}
