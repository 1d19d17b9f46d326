import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import type { ActionType } from '../../entries/notifications/actionTypes.ts'
import type { Answers, OccurrenceSnapshot } from './snapshot.ts'
import { isMoved, isOver } from './times.ts'

/*
 * Who is notified of a change to an appointment. This compares its occurrences before and after the change:
 *
 * | The user                                           | Notification about this occurrence                        |
 * | -------------------------------------------------- | --------------------------------------------------------- |
 * | was and is invited, and it was moved               | `move`, or `edit` if no answers are wanted                |
 * | is invited now, and wasn't before                  | `invite`                                                  |
 * | is invited, observes or created it, and it changed | `edit`, or `add` if the appointment is new                |
 * | is no longer invited, or no longer its creator     | `takeOff`                                                 |
 * | was involved, and it was deleted                   | `callOff`, unless another one for them is at its time now |
 *
 * There may be hundreds of occurrences, but users aren't notified of each one:
 *
 * 1. For those that exist now, only the first notification is sent, and also the first `move`, since the user's answer
 *    was deleted.
 * 2. For those that a user has lost, only the first notification is sent, or none if they had declined all of these. If
 *    they are notified by rule 1, too, only deleted occurrences count that they had accepted, or answered with "maybe".
 * 3. "And all later dates" (`moveAll`, `callOffAll` and so on) is added if it is true of the user's own occurrences.
 *
 * For example, a daily appointment moves from 10:00 to 14:00, and ends a day earlier. An invited user gets `moveAll`
 * for the first occurrence, and `callOff` for the last one only if they had accepted it.
 */

/** A notification about one occurrence. */
export interface AppointmentNotification {
  userID: number
  action: ActionType
  occurrence: OccurrenceSnapshot
  /** Whether the user had answered the invitation that they lose. */
  hasAnswered?: boolean
}

/** An occurrence before and after the change. */
export interface OccurrenceChange {
  was?: OccurrenceSnapshot
  now?: OccurrenceSnapshot
  /** If the occurrence was deleted: another one that is now at its time. */
  replacement?: OccurrenceSnapshot
}

export interface Change {
  pairs: OccurrenceChange[]
  mode: EditMode
  /** The answers to the invitations before the change. */
  answers: Answers
  /** The edited occurrence, or the next one if that has ended. Users are notified of every change to it. */
  main?: OccurrenceChange
  /** Only the invited users have changed, so those who were invited before aren't notified. */
  hasOnlyNewGuests?: boolean
  /** New creators of the appointment. They have already been notified of this role. */
  newCreators?: number[]
}

const laterVariants: Partial<Record<ActionType, ActionType>> = {
  edit: 'editAll',
  move: 'moveAll',
  callOff: 'callOffAll',
  takeOff: 'takeOffAll',
}

/**
 * Compares each occurrence before and after the change. Existing occurrences come first, in their order, then the
 * deleted ones.
 */
export function occurrenceChanges(before: OccurrenceSnapshot[], after: OccurrenceSnapshot[]): OccurrenceChange[] {
  const were = new Map(before.map(was => [was.eventID, was]))
  const existingIDs = new Set(after.map(now => now.eventID))
  const byStart = new Map(after.map(now => [now.begins, now]))
  return [
    ...after.map(now => ({ was: were.get(now.eventID), now })),
    ...before.filter(was => !existingIDs.has(was.eventID)).map(was => ({ was, replacement: byStart.get(was.begins) })),
  ]
}

const hasMoved = ({ was, now }: OccurrenceChange) => !!was && !!now && isMoved(was, now)

export const isAskedAgain = (pair: OccurrenceChange): boolean =>
  hasMoved(pair) && pair.now!.settings.hasParticipation && !isOver(pair.now!)

/** The fields whose changes matter to users who only come to this occurrence. */
const relevantFields = ['title', 'text', 'locationID', 'locExtra', 'startTime', 'endTime'] as const

const hasRelevantChange = ({ was, now }: OccurrenceChange) =>
  !!was && !!now && !isOver(was) && relevantFields.some(name => was[name] !== now[name])

/** Returns one pair for each group of occurrences with the same change for the same users. */
const distinctPairs = <One extends OccurrenceChange>(pairs: One[]): One[] =>
  [
    ...Map.groupBy(pairs, pair =>
      [...[pair.was, pair.now, pair.replacement].map(occurrence => occurrence?.people.number), hasMoved(pair)].join(),
    ).values(),
  ].map(([first]) => first!)

/** Returns the last occurrence for each group of users. This is enough to see whether a user has later ones. */
function lastOccurrences(pairs: OccurrenceChange[]): OccurrenceSnapshot[] {
  const existing = pairs
    .flatMap(({ now }) => now ?? [])
    .toSorted((occurrence, other) => occurrence.begins - other.begins)
  return [...new Map(existing.map(occurrence => [occurrence.people, occurrence])).values()]
}

const isFor = (userID: number, { createrID, people }: OccurrenceSnapshot) =>
  createrID === userID || people.invited.has(userID)
const concerns = (userID: number, occurrence: OccurrenceSnapshot) =>
  isFor(userID, occurrence) || occurrence.people.followers.has(userID)
const concernedBy = ({ createrID, people }: OccurrenceSnapshot) => [createrID, ...people.invited, ...people.followers]

/**
 * Returns who is notified of an occurrence. For the creator and observers, the settings only apply to new appointments:
 * they are always notified of changes.
 */
function usersToNotify({ createrID, people, settings }: OccurrenceSnapshot, isNew: boolean) {
  const { createCreater, createRecipient = true, createSubscriber = true } = settings.notificationConfig
  return new Set([
    ...(createCreater || !isNew ? [createrID] : []),
    ...(createRecipient ? people.invited : []),
    ...(createSubscriber || !isNew ? people.followers : []),
  ])
}

function newsOfDays({ pairs, mode, main, hasOnlyNewGuests, newCreators }: Change): AppointmentNotification[] {
  const isNew = !pairs.some(pair => pair.was)
  const [notifiedOfMove, notifiedUsers] = [new Set<number>(), new Set(newCreators)]
  const last = lastOccurrences(pairs)
  return distinctPairs(pairs).flatMap(pair => {
    const { was, now } = pair
    if (!now) return []
    const isRelevant = hasRelevantChange(pair)
    const audience = usersToNotify(now, isNew)
    const actionFor = (userID: number) => {
      const isInvited = now.people.invited.has(userID)
      const wasInvited = was?.people.invited.has(userID)
      if (isInvited && wasInvited && isAskedAgain(pair)) return 'move'
      if (!audience.has(userID)) return undefined
      if (isInvited && !wasInvited && !isOver(now)) return 'invite'
      const isAsBefore = hasOnlyNewGuests && isInvited && wasInvited && userID !== now.createrID
      return isRelevant || (pair === main && !isAsBefore) ? (isNew ? 'add' : 'edit') : undefined
    }
    return concernedBy(now).flatMap(userID => {
      const action = actionFor(userID)
      const notified = action === 'move' ? notifiedOfMove : notifiedUsers
      if (!action || notified.has(userID)) return []
      notified.add(userID)
      notifiedUsers.add(userID)
      const isLater = (occurrence: OccurrenceSnapshot) => occurrence.begins > now.begins && concerns(userID, occurrence)
      const isOfAllLater = mode === 'future' && !isOver(now) && last.some(isLater)
      return { userID, action: (isOfAllLater && laterVariants[action]) || action, occurrence: now }
    })
  })
}

type PreviousPair = OccurrenceChange & { was: OccurrenceSnapshot }

/**
 * Whether a user has lost an occurrence. If another one is at its time now, only users who were invited to the previous
 * one, and aren't invited to the new one, have lost it. Observers haven't.
 */
const isLostTo = (userID: number, { was, now, replacement }: PreviousPair) => {
  const existing = now ?? replacement
  return existing ? isFor(userID, was) && !isFor(userID, existing) : concerns(userID, was)
}

/**
 * Returns which users have lost which future occurrences. Users with the same losses are grouped, since thousands of
 * users may lose the same hundreds of occurrences.
 */
function lossesOf(pairs: OccurrenceChange[]): { people: number[]; lost: PreviousPair[] }[] {
  const previous = pairs
    .filter((pair): pair is PreviousPair => !!pair.was && !isOver(pair.was))
    .toSorted((pair, other) => pair.was.begins - other.was.begins)
  const kinds = distinctPairs(previous)
  const affectedUsers = new Set(kinds.flatMap(pair => concernedBy(pair.was).filter(userID => isLostTo(userID, pair))))
  const byLosses = Map.groupBy(affectedUsers, userID => kinds.map(pair => isLostTo(userID, pair)).join())
  return [...byLosses.values()].map(people => ({ people, lost: previous.filter(pair => isLostTo(people[0]!, pair)) }))
}

/**
 * Returns the notifications about lost occurrences. `notifiedUsers` are the users who are also notified that the series
 * has changed.
 */
function newsOfLosses({ pairs, answers }: Change, notifiedUsers: Set<number>): AppointmentNotification[] {
  const last = lastOccurrences(pairs)
  return lossesOf(pairs).flatMap(({ people, lost }) => {
    const answered = lost.filter(({ was }) => answers.has(was.eventID))
    const { was, now } = lost[0]!
    const concernsUser = now ? isFor : concerns
    const action = now ? 'takeOff' : 'callOff'
    return people.flatMap(userID => {
      const answerTo = ({ was }: PreviousPair) => answers.get(was.eventID)?.[userID]
      const comes = (pair: PreviousPair) => answerTo(pair) === 'accepted' || answerTo(pair) === 'maybe'
      const isNotified = !now && notifiedUsers.has(userID) && was.settings.hasParticipation
      const losses = isNotified ? answered.filter(comes) : lost
      // Don't notify users who had declined all lost occurrences, or who have lost none.
      if (losses.every(pair => answerTo(pair) === 'denied')) return []
      const occurrence = losses[0]!.was
      const isOfAllLater =
        losses.length > 1 && !last.some(later => later.begins > occurrence.begins && concernsUser(userID, later))
      const hasAnswered = answered.some(answerTo)
      return { userID, action: isOfAllLater ? laterVariants[action]! : action, occurrence, hasAnswered }
    })
  })
}

export function appointmentNotifications(change: Change): AppointmentNotification[] {
  const ofDays = newsOfDays(change)
  const notifiedUsers = new Set([...(change.newCreators ?? []), ...ofDays.map(item => item.userID)])
  // Notifications about existing occurrences come last, since the notification that is sent last is shown first.
  return [...newsOfLosses(change, notifiedUsers), ...ofDays]
}
