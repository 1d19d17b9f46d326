import { getDateText, getDateTimeText, getTimeText } from '@/core/time/dateTexts.ts'
import { timeAgo } from '@/core/time/timeAgo.ts'
import { dateDiffInDays } from '@/core/time/dates.ts'
import { timeZoneText, inDifferentTimezone } from '@/core/timeZones/timeZones.ts'
import { lang } from '@/i18n/lang.ts'
import type { Badge, Tone } from '@/ui/badges.ts'
import type { Id } from '@api/common.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import type { TaskState } from '@api/tasks/taskStates.ts'
import { isRepeating } from './repeatText.ts'

type WithDeadline = Pick<TaskEvent, 'deadline' | 'stateString'>
type WithCompletion = Pick<TaskEvent, 'stateString' | 'recipients' | 'history'>

const tones: Record<TaskState, Tone> = {
  pending: 'soon',
  inEvaluation: 'soon',
  inDispatch: 'soon',
  inProgress: 'open',
  inProcess: 'progress',
  expired: 'late',
  done: 'done',
}

const dateOf = (seconds: number) => new Date(seconds * 1000)

export const stateText = (state: string) => lang.t(`${state}TaskState`, 'tasks')

export const stateBadge = (state: TaskState): Badge => ({ text: stateText(state), tone: tones[state] })

export const isDone = ({ stateString }: Pick<TaskEvent, 'stateString'>) => stateString === 'done'

export const isLate = (entry: WithDeadline, now = new Date()) =>
  !isDone(entry) && entry.deadline > 0 && entry.deadline * 1000 < now.getTime()

/** Returns the number of whole days from a time until the beginning of today. */
export const daysBeforeToday = (seconds: number, now = new Date()) =>
  Math.floor((new Date(now).setHours(0, 0, 0, 0) / 1000 - seconds) / 86_400)

/**
 * Returns how many days the entry is overdue: 0 if it was due today or yesterday, negative if it is due later,
 * undefined without a deadline.
 */
function daysOverdue({ deadline }: Pick<TaskEvent, 'deadline'>, now = new Date()): number | undefined {
  if (!deadline) return undefined
  const days = dateDiffInDays(dateOf(deadline), now)
  return days > 0 ? daysBeforeToday(deadline, now) : days
}

/** Formats the deadline as briefly as possible: a time, a weekday with time, or a date. */
function dueTime(deadline: number, now: Date): string {
  const date = dateOf(deadline)
  const days = dateDiffInDays(now, date)
  if (days === 0) return getTimeText(deadline)
  if (days === -1) return `${lang.t('Yesterday', 'home')} ${getTimeText(deadline)}`
  if (days > 0 && days < 7) return `${lang.dayShort(date.getDay())} ${getTimeText(deadline)}`
  return getDateText(deadline)
}

/** Returns the badge for the deadline of an open entry. */
export function deadlineBadge(entry: WithDeadline, now = new Date()): Badge | undefined {
  const days = daysOverdue(entry, now)
  if (days === undefined || isDone(entry)) return undefined
  if (days > 0) {
    const text = lang.tn('One day overdue', '%count days overdue', days, 'tasks', { '%count': days })
    return { text, tone: 'late', isTime: true }
  }
  const text = dueTime(entry.deadline, now)
  if (isLate(entry, now)) return { text: lang.labelled(stateText('expired'), text), tone: 'late', isTime: true }
  return { text, tone: days === 0 ? 'soon' : 'open', isTime: true }
}

/** Returns when the last recipient has completed the entry, in unix seconds. */
export function doneSince({ stateString, recipients, history }: WithCompletion) {
  if (stateString !== 'done') return undefined
  const times = recipients.filter(recipient => recipient.stateString === 'done').map(recipient => recipient.since ?? 0)
  return Math.max(0, ...times) || history.at(-1)?.createTime
}

/**
 * Returns the age of an open entry, such as "3 days ago". Empty if it was created today or yesterday, or if it has a
 * deadline, which matters more.
 */
export function ageText({ stateString, deadline, createTime }: TaskEvent, now = new Date()): string {
  if (deadline || stateString === 'done') return ''
  const isOld = daysBeforeToday(createTime, now) > 1
  return isOld ? timeAgo(createTime, now.getTime()) : ''
}

/** Returns a text such as "Priority: high". Empty for normal priority. */
export function priorityText({ priority }: Pick<TaskEvent, 'priority'>): string {
  if (!priority || priority === 'normal') return ''
  return lang.labelled(lang.t('Priority:', 'tasks'), lang.t(`priority_${priority}`, 'tasks'))
}

/** Returns the badges for deadline and status. An open entry with a deadline needs no status. */
export function openBadges(entry: WithDeadline, now = new Date()): Badge[] {
  const { stateString } = entry
  const deadline = deadlineBadge(entry, now)
  if (!deadline) return [stateBadge(stateString)]
  const isImpliedByDeadline = stateString === 'inProgress' || stateString === 'expired'
  return isImpliedByDeadline ? [deadline] : [deadline, stateBadge(stateString)]
}

/** Whether nobody has accepted an overdue entry: its status says only that it is overdue. */
function isUnaccepted({ stateString, recipients }: Pick<TaskEvent, 'stateString' | 'recipients'>): boolean {
  const states = recipients.map(recipient => recipient.stateString)
  return stateString === 'expired' && states.includes('pending') && !states.includes('inProgress')
}

/** Returns how many days ago the entry was completed. 0 if that was yesterday, which needs no badge. */
function doneDaysAgo(entry: WithCompletion, now: Date): number {
  const since = doneSince(entry)
  const days = since ? daysBeforeToday(since, now) : 0
  return days > 1 ? days : 0
}

/** Returns the badges of a task, such as "done 2 days ago", in the order in which they are shown. */
export function badgesOf(entry: TaskEvent, now = new Date()): Badge[] {
  const days = doneDaysAgo(entry, now)
  if (days) {
    const text = lang.tn('done one day ago', 'done %count days ago', days, 'tasks', { '%count': days })
    return [{ text, tone: 'done' }]
  }
  return openBadges(isUnaccepted(entry) ? { ...entry, stateString: 'pending' } : entry, now)
}

/** Whether this is a past occurrence of a series: nobody catches up on it, and its results belong to that day. */
export const isPastOccurrence = (entry: Pick<TaskEvent, 'repeat' | 'deadline'>, now = new Date()) =>
  entry.deadline > 0 && isRepeating(entry) && dateDiffInDays(dateOf(entry.deadline), now) > 0

/** Badges count up to this number of days. After that, a date is clearer. */
const maxCountedDays = 14

/**
 * Returns a badge with the date of an occurrence, because all occurrences of a series have the same title. There is
 * none for today, or if another badge makes the day clear.
 */
export function occurrenceBadges(
  entry: WithCompletion & Pick<TaskEvent, 'deadline' | 'repeat'>,
  now = new Date(),
): Badge[] {
  const { deadline } = entry
  const isOtherDay = deadline > 0 && isRepeating(entry) && dateDiffInDays(now, dateOf(deadline)) !== 0
  if (!isOtherDay) return []
  const hasDayCount = !isDone(entry) || doneDaysAgo(entry, now) > 0
  if (hasDayCount && daysBeforeToday(deadline, now) < maxCountedDays) return []
  return [{ text: dueTime(deadline, now), tone: 'open', isTime: true }]
}

/** Formats date and time, with the time zone if the user is in another one than the hotel. */
export function deadlineText(time: number, quorlID: Id): string {
  const text = getDateTimeText(time)
  return inDifferentTimezone(quorlID) ? `${text} ${timeZoneText(dateOf(time))}` : text
}
