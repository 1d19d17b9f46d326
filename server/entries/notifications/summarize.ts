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

const groupByAction = <One extends ReadableNotification>(notices: One[]) => [
  ...Map.groupBy(notices, ({ action }) => action).values(),
]

/** Returns the notifications for each sentence of the headline, newest first. */
function headlineGroups<One extends ReadableNotification>(notices: One[]): One[][] {
  const activities = notices.filter(({ action }) => !isDeadline(action))
  const unread = activities.filter(({ isOpen }) => isOpen)
  const requests = unread.filter(({ isAsked }) => isAsked)
  const problems = unread.filter(({ action }) => definitionOf(action).priority === 'problem')
  const runLength = activities.findIndex(({ action }) => action !== activities[0]!.action)
  const latest = problems.includes(activities[0]!) ? [] : activities.slice(0, runLength < 0 ? undefined : runLength)
  const deadline = notices.filter(({ action }) => isDeadline(action)).slice(0, 1)
  return [...(requests.length ? groupByAction(requests) : [...groupByAction(problems), latest]), deadline].filter(
    group => group.length,
  )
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
  const { texts, goesOn, nameOf } = context
  const actions = groups.map(([newest]) => newest!.action)
  const isOfLater = !actions.some(isDeadline) && actions.some(action => definitionOf(action).scope === 'later')
  // Mention later dates only if the series hasn't ended since the notification was sent.
  const isOfAllLater = context.time && isOfLater && goesOn?.() !== false
  const time = isOfAllLater ? texts.t('%time and all later dates', 'activity', { '%time': context.time }) : context.time
  const sentences = groups.flatMap(notices => {
    const { action, isAsked, isOpen } = notices[0]!
    const names = joinNames([...new Set(notices.map(({ createrID }) => nameOf(createrID)))])
    const sentence = headlineSentence(currentAction(action, context, isRead), texts, names, time)
    // If the user still has to confirm the result, the task isn't done yet: say this first.
    return isCompletion(action) && isAsked && isOpen ? [texts.t('inEvaluationTaskState', 'tasks'), sentence] : sentence
  })
  const suffixes = actions.map(action => definitionOf(action).suffix)
  const containsTime = !isRead && suffixes.includes('newTime')
  const showsTime =
    !containsTime && suffixes.some(one => one === 'placeAndTime' || one === (isRead ? 'newTime' : 'timeUntilRead'))
  const hasNoSuffix = suffixes.every(one => one === 'nothing')
  return joinSentences([...new Set(sentences), hasNoSuffix ? '' : placeAndTime(context, showsTime ? time : '')])
}

/**
 * Whether the text of a notification is a comment or a result. Two users may write the same by coincidence, so their
 * texts are no duplicates.
 */
const isPersonal = ({ action }: ReadableNotification) => definitionOf(action).text === 'comment' || isCompletion(action)

/**
 * Whether a notification adds a new text. Each edit repeats the beginning of the entry, and each reminder its subject.
 */
const isUnique = (notice: ReadableNotification, at: number, notices: ReadableNotification[]) =>
  at ===
  notices.findIndex(one => one.text === notice.text && (one.createrID === notice.createrID || !isPersonal(notice)))

/** Summarizes all notifications on one entry, which come newest first. */
export function summarize<One extends ReadableNotification>(notices: One[], context: SummaryContext) {
  const groups = headlineGroups(notices)
  const isRead = notices.every(({ isOpen }) => !isOpen)
  return {
    /** The first notification in the headline. */
    first: groups[0]![0]!,
    headline: headlineOf(groups, context, isRead),
    /** The texts to show below the headline. */
    details: [...new Set([...groups.flat(), ...notices])]
      .filter(({ text }) => text)
      .filter(isUnique)
      .map(notice => ({ notice, text: notificationBody(notice, context.texts) })),
  }
}
