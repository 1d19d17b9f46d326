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
  before?: OccurrenceSnapshot
  after?: OccurrenceSnapshot
  /** If the occurrence was deleted: another one that is now at its time. */
  replacement?: OccurrenceSnapshot
}

/** A change to an appointment. */
export interface AppointmentChange {
  /** All occurrences, including those that stay the same. */
  occurrences: OccurrenceChange[]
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

/** The actions that also concern all later dates. */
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
  const previousByID = new Map(before.map(occurrence => [occurrence.eventID, occurrence]))
  const existingIDs = new Set(after.map(occurrence => occurrence.eventID))
  const byStart = new Map(after.map(occurrence => [occurrence.begins, occurrence]))
  const existing = after.map(occurrence => ({ before: previousByID.get(occurrence.eventID), after: occurrence }))
  const deleted = before.filter(occurrence => !existingIDs.has(occurrence.eventID))
  return [
    ...existing,
    ...deleted.map(occurrence => ({ before: occurrence, replacement: byStart.get(occurrence.begins) })),
  ]
}

const hasMoved = ({ before, after }: OccurrenceChange) => !!before && !!after && isMoved(before, after)

/** Whether an occurrence was moved, so that its guests have to answer the invitation again. */
export const isAskedAgain = (change: OccurrenceChange): boolean =>
  hasMoved(change) && change.after!.settings.hasParticipation && !isOver(change.after!)

/** The fields whose changes matter to users who only come to this occurrence. */
const relevantFields = ['title', 'text', 'locationID', 'locExtra', 'startTime', 'endTime'] as const

const hasRelevantChange = ({ before, after }: OccurrenceChange) =>
  !!before && !!after && !isOver(before) && relevantFields.some(name => before[name] !== after[name])

/** Returns one occurrence for each group of occurrences with the same change for the same users. */
function distinctChanges<Change extends OccurrenceChange>(changes: Change[]): Change[] {
  const numberOf = (occurrence: OccurrenceSnapshot | undefined) => occurrence?.people.number
  const groups = Map.groupBy(changes, change =>
    [numberOf(change.before), numberOf(change.after), numberOf(change.replacement), hasMoved(change)].join(),
  )
  return [...groups.values()].map(([first]) => first!)
}

/** Returns the last occurrence for each group of users. This is enough to see whether a user has later ones. */
function lastOccurrences(changes: OccurrenceChange[]): OccurrenceSnapshot[] {
  const existing = changes.map(({ after }) => after).filter(occurrence => occurrence !== undefined)
  const sorted = existing.toSorted((occurrence, other) => occurrence.begins - other.begins)
  const lastByPeople = new Map(sorted.map(occurrence => [occurrence.people, occurrence]))
  return [...lastByPeople.values()]
}

/** Whether the user has created the occurrence or is invited. */
const isFor = (userID: number, { createrID, people }: OccurrenceSnapshot) =>
  createrID === userID || people.invited.has(userID)
/** Like `isFor()`, but also for observers. */
const concerns = (userID: number, occurrence: OccurrenceSnapshot) =>
  isFor(userID, occurrence) || occurrence.people.followers.has(userID)
const concernedBy = ({ createrID, people }: OccurrenceSnapshot) => [createrID, ...people.invited, ...people.followers]

/**
 * Returns who is notified of an occurrence. For the creator and observers, the settings only apply to new appointments:
 * they are always notified of changes.
 */
function usersToNotify({ createrID, people, settings }: OccurrenceSnapshot, isNew: boolean) {
  const { createCreater, createRecipient = true, createSubscriber = true } = settings.notificationConfig
  const users: number[] = []
  if (createCreater || !isNew) users.push(createrID)
  if (createRecipient) users.push(...people.invited)
  if (createSubscriber || !isNew) users.push(...people.followers)
  return new Set(users)
}

/** Returns the notifications about occurrences that exist now: see the rules above. */
function notificationsOfExisting(change: AppointmentChange): AppointmentNotification[] {
  const { occurrences, mode, main } = change
  const isNew = !occurrences.some(({ before }) => before)
  const lastOnes = lastOccurrences(occurrences)
  const notifiedOfMove = new Set<number>()
  const notifiedUsers = new Set(change.newCreators)
  const notifications: AppointmentNotification[] = []
  for (const occurrenceChange of distinctChanges(occurrences)) {
    const { before, after } = occurrenceChange
    if (!after) continue
    const news: OccurrenceNews = {
      before,
      after,
      audience: usersToNotify(after, isNew),
      isNew,
      isMain: occurrenceChange === main,
      isMoved: isAskedAgain(occurrenceChange),
      isRelevant: hasRelevantChange(occurrenceChange),
      hasOnlyNewGuests: !!change.hasOnlyNewGuests,
    }
    for (const userID of concernedBy(after)) {
      const action = actionFor(userID, news)
      const notified = action === 'move' ? notifiedOfMove : notifiedUsers
      if (!action || notified.has(userID)) continue
      notified.add(userID)
      notifiedUsers.add(userID)
      const isLater = (last: OccurrenceSnapshot) => last.begins > after.begins && concerns(userID, last)
      const includesLater = mode === 'future' && !isOver(after) && lastOnes.some(isLater)
      const laterVariant = includesLater ? laterVariants[action] : undefined
      notifications.push({ userID, action: laterVariant ?? action, occurrence: after })
    }
  }
  return notifications
}

/** Everything that decides who is notified of an existing occurrence. */
interface OccurrenceNews {
  before?: OccurrenceSnapshot
  after: OccurrenceSnapshot
  audience: Set<number>
  isNew: boolean
  isMain: boolean
  /** Whether the guests have to answer the invitation again. */
  isMoved: boolean
  isRelevant: boolean
  hasOnlyNewGuests: boolean
}

/** Returns the notification that a user gets about an occurrence. Undefined if they get none. */
function actionFor(userID: number, news: OccurrenceNews): ActionType | undefined {
  const { before, after } = news
  const isInvited = after.people.invited.has(userID)
  const wasInvited = before?.people.invited.has(userID)
  if (isInvited && wasInvited && news.isMoved) return 'move'
  if (!news.audience.has(userID)) return undefined
  if (isInvited && !wasInvited && !isOver(after)) return 'invite'
  const isUnaffected = news.hasOnlyNewGuests && isInvited && wasInvited && userID !== after.createrID
  const isNotified = news.isRelevant || (news.isMain && !isUnaffected)
  if (!isNotified) return undefined
  return news.isNew ? 'add' : 'edit'
}

/** An occurrence that existed before the change. */
type PreviousOccurrence = OccurrenceChange & { before: OccurrenceSnapshot }

/**
 * Whether a user has lost an occurrence. If another one is at its time now, only users who were invited to the previous
 * one, and aren't invited to the new one, have lost it. Observers haven't.
 */
function isLostTo(userID: number, { before, after, replacement }: PreviousOccurrence): boolean {
  const existing = after ?? replacement
  if (!existing) return concerns(userID, before)
  return isFor(userID, before) && !isFor(userID, existing)
}

/** Future occurrences that the same users have lost. */
interface Losses {
  userIDs: number[]
  lost: PreviousOccurrence[]
  /** Whether the first of them was deleted. Otherwise these users were removed from it. */
  isDeleted: boolean
}

/**
 * Returns which users have lost which future occurrences. Users with the same losses are grouped, since thousands of
 * users may lose the same hundreds of occurrences.
 */
function lossesOf(changes: OccurrenceChange[]): Losses[] {
  const previous = changes
    .filter((change): change is PreviousOccurrence => !!change.before && !isOver(change.before))
    .toSorted((change, other) => change.before.begins - other.before.begins)
  const distinct = distinctChanges(previous)
  const affectedUsers = new Set(
    distinct.flatMap(change => concernedBy(change.before).filter(userID => isLostTo(userID, change))),
  )
  const usersByLosses = Map.groupBy(affectedUsers, userID => distinct.map(change => isLostTo(userID, change)).join())
  return [...usersByLosses.values()].map(userIDs => {
    const lost = previous.filter(change => isLostTo(userIDs[0]!, change))
    return { userIDs, lost, isDeleted: !lost[0]!.after }
  })
}

/**
 * Returns the notifications about lost occurrences. `notifiedUsers` are the users who are also notified that the series
 * has changed.
 */
function notificationsOfLosses(
  { occurrences, answers }: AppointmentChange,
  notifiedUsers: Set<number>,
): AppointmentNotification[] {
  const lastOnes = lastOccurrences(occurrences)
  const notifications: AppointmentNotification[] = []
  for (const losses of lossesOf(occurrences)) {
    // Only the occurrences that anybody has answered have to be searched for the answers of each user.
    const answered = losses.lost.filter(({ before }) => answers.has(before.eventID))
    for (const userID of losses.userIDs) {
      const answerTo = ({ before }: PreviousOccurrence) => answers.get(before.eventID)?.[userID]
      const { hasParticipation } = losses.lost[0]!.before.settings
      let reported = losses.lost
      // These users are notified of the series anyway, so only report what they wanted to attend.
      if (losses.isDeleted && hasParticipation && notifiedUsers.has(userID)) {
        reported = answered.filter(loss => ['accepted', 'maybe'].includes(answerTo(loss) ?? ''))
      }
      const hasDeclinedAll = reported.every(loss => answerTo(loss) === 'denied')
      if (!reported.length || hasDeclinedAll) continue
      notifications.push({
        userID,
        action: actionOfLoss(userID, reported, losses.isDeleted, lastOnes),
        occurrence: reported[0]!.before,
        hasAnswered: answered.some(loss => answerTo(loss) !== undefined),
      })
    }
  }
  return notifications
}

/** Returns the notification about lost occurrences. It says so if the user has no later ones either. */
function actionOfLoss(
  userID: number,
  lost: PreviousOccurrence[],
  isDeleted: boolean,
  lastOnes: OccurrenceSnapshot[],
): ActionType {
  const action = isDeleted ? 'callOff' : 'takeOff'
  if (lost.length === 1) return action
  const { begins } = lost[0]!.before
  const concernsUser = isDeleted ? concerns : isFor
  const hasLaterOne = lastOnes.some(last => last.begins > begins && concernsUser(userID, last))
  return hasLaterOne ? action : laterVariants[action]!
}

/** Returns who is notified of a change, by the rules above. */
export function appointmentNotifications(change: AppointmentChange): AppointmentNotification[] {
  const ofExisting = notificationsOfExisting(change)
  const notifiedUsers = new Set([...(change.newCreators ?? []), ...ofExisting.map(({ userID }) => userID)])
  // Notifications about existing occurrences come last, since the notification that is sent last is shown first.
  return [...notificationsOfLosses(change, notifiedUsers), ...ofExisting]
}
