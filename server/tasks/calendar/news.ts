import type { EditMode } from '../../../api/taskEditing.ts'
import type { Action } from '../../entries/actions.ts'
import type { PictureDay } from './picture.ts'
import { isMoved, isOver } from './times.ts'

/*
 * Who hears of a change to an appointment, and what. It follows from two pictures of its days, one from before the change and one
 * from after it:
 *
 * 1. Of the days that are there, each person hears one thing, with the first of hers for which it is so: that she is invited, that
 *    she is asked anew whether she comes, or else that it has changed.
 * 2. Of the days that she has lost she hears one thing, too, with the first of them. But who has said that she can't come has
 *    nothing to cross out, and who hears that the series has changed only those to which she has said that she comes.
 * 3. "And all later dates" is said to her where it is true of her own.
 */

/** What somebody is told of a day. */
export interface News {
  userID: number
  action: Action
  day: PictureDay
}

/** A day before the change, and after it. */
export interface Pair {
  was?: PictureDay
  now?: PictureDay
}

export interface Change {
  pairs: Pair[]
  mode: EditMode
  /** Who had said of what she loses that she can't come. */
  denied: Set<number>
  /** To which of the days that are gone somebody was to come: the first and the last. */
  coming?: Map<number, PictureDay[]>
  /** Of this one people hear whatever has changed. */
  head?: Pair
  /** They have heard already that they answer for it now. */
  heirs?: number[]
}

const ofAllLater: Partial<Record<Action, Action>> = {
  edit: 'editAll',
  move: 'moveAll',
  callOff: 'callOffAll',
  takeOff: 'takeOffAll',
}

/** Those that are there, in their order, and then those that are gone, unless another one has taken their place. */
export function pairsOf(before: PictureDay[], after: PictureDay[]): Pair[] {
  const were = new Map(before.map(was => [was.eventID, was]))
  const there = new Set(after.map(now => now.eventID))
  const taken = new Set(after.map(now => now.begins))
  return [
    ...after.map(now => ({ was: were.get(now.eventID), now })),
    ...before.filter(was => !there.has(was.eventID) && !taken.has(was.begins)).map(was => ({ was })),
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
const different = (pairs: Pair[]): Pair[] =>
  [...Map.groupBy(pairs, one => `${one.was?.people.number} ${one.now?.people.number} ${hasMoved(one)}`).values()].map(
    ([first]) => first!,
  )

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

function newsOfDays({ pairs, mode, head, heirs }: Change): News[] {
  const isNew = !pairs.some(one => one.was)
  const [asked, told] = [new Set<number>(), new Set(heirs)]
  return different(pairs).flatMap(pair => {
    const { was, now } = pair
    if (!now) return []
    const hasChanged = pair === head || saysOtherwise(pair)
    const hears = hearing(now, isNew)
    const actionFor = (userID: number) => {
      const isInvited = now.people.invited.has(userID)
      const wasInvited = was?.people.invited.has(userID)
      if (isInvited && wasInvited && isAskedAgain(pair)) return 'move'
      if (!hears.has(userID)) return undefined
      if (isInvited && !wasInvited && !isOver(now)) return 'invite'
      return hasChanged ? (isNew ? 'add' : 'edit') : undefined
    }
    return concernedBy(now).flatMap(userID => {
      const action = actionFor(userID)
      const heard = action === 'move' ? asked : told
      if (!action || heard.has(userID)) return []
      heard.add(userID)
      told.add(userID)
      const isLater = (day?: PictureDay) => !!day && day.begins > now.begins && concerns(userID, day)
      const isOfAllLater = mode === 'future' && !isOver(now) && pairs.some(one => isLater(one.now))
      return { userID, action: (isOfAllLater && ofAllLater[action]) || action, day: now }
    })
  })
}

/** Whoever only follows a day does so as long as it is there. */
const isLostTo = (userID: number, { was, now }: Pair) =>
  !!was && (now ? isFor(userID, was) && !isFor(userID, now) : concerns(userID, was))

/** The `told` have heard that the series changes. */
function newsOfLosses({ pairs, denied, coming }: Change, told: Set<number>): News[] {
  const lost = pairs
    .filter(({ was }) => was && !isOver(was))
    .toSorted((one, other) => one.was!.begins - other.was!.begins)
  const heard = new Set<number>()
  return different(lost).flatMap(pair => {
    const [was, isGone] = [pair.was!, !pair.now]
    return concernedBy(was).flatMap(userID => {
      if (heard.has(userID) || !isLostTo(userID, pair)) return []
      heard.add(userID)
      const knows = isGone && told.has(userID) && was.settings.hasParticipation
      const missed = knows
        ? (coming?.get(userID) ?? []).filter(day => lost.some(one => one.was === day))
        : [was, lost.findLast(one => isLostTo(userID, one))!.was]
      const [day] = missed
      if (!day || denied.has(userID)) return []
      const stays = ({ now }: Pair) => now && now.begins > day.begins && (isGone ? concerns : isFor)(userID, now)
      const isOfAllLater = missed.at(-1) !== day && !pairs.some(stays)
      const action = isGone ? 'callOff' : 'takeOff'
      return { userID, action: isOfAllLater ? ofAllLater[action]! : action, day }
    })
  })
}

export function newsOf(change: Change): News[] {
  const ofDays = newsOfDays(change)
  const told = new Set([...(change.heirs ?? []), ...ofDays.map(one => one.userID)])
  // What is told last stands first.
  return [...newsOfLosses(change, told), ...ofDays]
}
