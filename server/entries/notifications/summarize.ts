/**
 * Summarizes all notifications on one entry, for the notification list, emails and push messages:
 *
 * - The headline has the unread action requests, if any. Otherwise it has the unread problems, then the latest action.
 * If several users did the same, that is one sentence with their names. A deadline comes last.
 * - Place and time of the entry follow, unless the sentences contain them, or would be misunderstood.
 * - Then come the texts, first those of the notifications in the headline. Duplicates are left out.
 */
import type { Texts } from '../../core/texts.ts'
import { secondsPerHour } from '../../core/time/time.ts'
import type { Entry } from '../entry.ts'
import { placeAndTime } from './entryTime.ts'
import {
  isDeadline,
  isCompletion,
  headlineSentence,
  notificationBody,
  definitionOf,
  type ActionType,
} from './actionTypes.ts'

export interface ReadableNotification {
  action: ActionType
  createrID: number
  /** Text of the notification. Empty if the user may not read it. */
  text: string
  isAsked: 0 | 1
  /** Whether the notification is unread. */
  isOpen: 0 | 1
}

export interface SummaryContext extends Pick<Entry, 'when' | 'where' | 'goesOn'> {
  now: number
  /** Time of the entry, as formatted for the reader. */
  time: string
  texts: Texts
  nameOf(createrID: number): string
}

const groupByAction = <Row extends ReadableNotification>(notifications: Row[]) => [
  ...Map.groupBy(notifications, ({ action }) => action).values(),
]

/** Returns the notifications for each sentence of the headline, newest first. */
function headlineGroups<Row extends ReadableNotification>(notifications: Row[]): Row[][] {
  const activities = notifications.filter(({ action }) => !isDeadline(action))
  const latestDeadline = notifications.find(({ action }) => isDeadline(action))
  const groups = activityGroups(activities)
  if (latestDeadline) groups.push([latestDeadline])
  return groups
}

/** Returns the groups for what users have done: either the unread requests, or the unread problems and the latest. */
function activityGroups<Row extends ReadableNotification>(activities: Row[]): Row[][] {
  const unread = activities.filter(({ isOpen }) => isOpen)
  const requests = unread.filter(({ isAsked }) => isAsked)
  if (requests.length) return groupByAction(requests)

  const problems = unread.filter(({ action }) => definitionOf(action).priority === 'problem')
  const groups = groupByAction(problems)
  const [latest] = activities
  if (!latest || problems.includes(latest)) return groups
  // If several users have just done the same, the sentence names all of them.
  const firstOther = activities.findIndex(({ action }) => action !== latest.action)
  groups.push(firstOther < 0 ? activities : activities.slice(0, firstOther))
  return groups
}

/**
 * Returns the action whose sentence fits now: the entry may have begun, the deadline may have passed an hour ago, and a
 * new time needs no answer if the user has read it or is no longer invited.
 */
function currentAction(action: ActionType, { when, now }: SummaryContext, isRead: boolean): ActionType {
  const elapsed = when ? now - when.time : -1
  if (action === 'start' && elapsed >= 0) return 'remind'
  if (action === 'due' && elapsed > secondsPerHour) return 'escalation'
  return isRead && definitionOf(action).suffix === 'newTime' ? 'edit' : action
}

const joinNames = (names: string[]) => names.slice(0, 3).join(', ') + (names.length > 3 ? ' …' : '')

/** Puts full stops between sentences, unless they end in punctuation already. */
const joinSentences = (sentences: string[]) =>
  sentences.filter(Boolean).reduce((text, next) => `${text}${/[.…;?？]$/.test(text) ? '' : '.'} ${next}`)

function headlineOf(groups: ReadableNotification[][], context: SummaryContext, isRead: boolean): string {
  const { texts, nameOf } = context
  const actions = groups.map(([newest]) => newest!.action)
  const time = timeFor(actions, context)
  /** Without duplicates. */
  const sentences = new Set<string>()
  for (const notifications of groups) {
    const { action, isAsked, isOpen } = notifications[0]!
    // If the user still has to confirm the result, the task isn't done yet: say this first.
    const hasToConfirm = isCompletion(action) && isAsked && isOpen
    if (hasToConfirm) sentences.add(texts.t('inEvaluationTaskState', 'tasks'))
    const names = new Set(notifications.map(({ createrID }) => nameOf(createrID)))
    sentences.add(headlineSentence(currentAction(action, context, isRead), texts, joinNames([...names]), time))
  }
  return joinSentences([...sentences, suffixFor(actions, context, time, isRead)])
}

/** Returns the time of the entry, and mentions later dates if one of the actions concerns them. */
function timeFor(actions: ActionType[], { time, texts, goesOn }: SummaryContext): string {
  if (!time) return ''
  const concernsLater = !actions.some(isDeadline) && actions.some(action => definitionOf(action).scope === 'later')
  if (!concernsLater) return time
  const hasEndedSince = goesOn?.() === false
  return hasEndedSince ? time : texts.t('%time and all later dates', 'activity', { '%time': time })
}

/** Returns place and time for the end of the headline, or what is needed of them: `Suffix` explains the variants. */
function suffixFor(actions: ActionType[], context: SummaryContext, time: string, isRead: boolean): string {
  const suffixes = actions.map(action => definitionOf(action).suffix)
  if (suffixes.every(suffix => suffix === 'nothing')) return ''
  const isTimeInSentence = !isRead && suffixes.includes('newTime')
  if (isTimeInSentence) return placeAndTime(context, '')
  const needsTime = suffixes.some(
    suffix => suffix === 'placeAndTime' || (isRead ? suffix === 'newTime' : suffix === 'timeUntilRead'),
  )
  return placeAndTime(context, needsTime ? time : '')
}

/**
 * Whether the text of a notification is a comment or a result. Two users may write the same by coincidence, so their
 * texts are no duplicates.
 */
const isPersonal = ({ action }: ReadableNotification) => definitionOf(action).text === 'comment' || isCompletion(action)

/**
 * Whether one of the other notifications has the same text. Each edit repeats the beginning of the entry, and each
 * reminder its subject.
 */
const isRepeatedIn = (others: ReadableNotification[], notification: ReadableNotification) =>
  others.some(
    ({ text, createrID }) =>
      text === notification.text && (createrID === notification.createrID || !isPersonal(notification)),
  )

/** Summarizes all notifications on one entry, which come newest first. */
export function summarize<Row extends ReadableNotification>(notifications: Row[], context: SummaryContext) {
  const groups = headlineGroups(notifications)
  const isRead = notifications.every(({ isOpen }) => !isOpen)
  // The notifications in the headline come first.
  const withText = [...new Set([...groups.flat(), ...notifications])].filter(({ text }) => text)
  const withNewText = withText.filter((notification, index) => !isRepeatedIn(withText.slice(0, index), notification))
  return {
    /** The first notification in the headline. */
    first: groups[0]![0]!,
    headline: headlineOf(groups, context, isRead),
    /** The texts to show below the headline. */
    details: withNewText.map(notice => ({ notice, text: notificationBody(notice, context.texts) })),
  }
}
