import { getDateText, getDateTimeText, getTimeText } from '@/core/time/dateTexts.ts'
import { timeAgo } from '@/core/time/timeAgo.ts'
import { dateDiffInDays } from '@/core/time/dates.ts'
import { timeZoneText, inDifferentTimezone } from '@/core/timeZones/timeZones.ts'
import { lang } from '@/i18n/lang.ts'
import type { Mark, Tone } from '@/ui/marks.ts'
import type { Id } from '@api/common.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import type { TaskState } from '@api/tasks/taskStates.ts'
import { repeats } from './repeatText.ts'

type Timed = Pick<TaskEvent, 'deadline' | 'stateString'>
type Done = Pick<TaskEvent, 'stateString' | 'recipients' | 'history'>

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

export const stateMark = (state: TaskState): Mark => ({ text: stateText(state), tone: tones[state] })

export const isDone = ({ stateString }: Pick<TaskEvent, 'stateString'>) => stateString === 'done'

export const isLate = (entry: Timed, now = new Date()) =>
  !isDone(entry) && entry.deadline > 0 && entry.deadline * 1000 < now.getTime()

/** Whole days from a time to the beginning of today. */
export const daysBeforeToday = (seconds: number, now = new Date()) =>
  Math.floor((new Date(now).setHours(0, 0, 0, 0) / 1000 - seconds) / 86_400)

/** 0 when it is due today or was so yesterday, negative before that; nothing without a deadline. */
function daysOverdue({ deadline }: Pick<TaskEvent, 'deadline'>, now = new Date()): number | undefined {
  if (!deadline) return undefined
  const days = dateDiffInDays(dateOf(deadline), now)
  return days > 0 ? daysBeforeToday(deadline, now) : days
}

/** When it is due, as short as the day allows: a time, a weekday with it, or a date. */
function dueTime(deadline: number, now: Date): string {
  const date = dateOf(deadline)
  const days = dateDiffInDays(now, date)
  if (days === 0) return getTimeText(deadline)
  if (days === -1) return lang.list([lang.t('Yesterday', 'home'), getTimeText(deadline)])
  if (days > 0 && days < 7) return `${lang.dayShort(date.getDay())} ${getTimeText(deadline)}`
  return getDateText(deadline)
}

/** How an open entry stands to its deadline. */
export function dueMark(entry: Timed, now = new Date()): Mark | undefined {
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

/** When the last one of those who have done it did so. */
export function doneSince({ stateString, recipients, history }: Done) {
  if (stateString !== 'done') return undefined
  const times = recipients.filter(one => one.stateString === 'done').map(one => one.since ?? 0)
  return Math.max(0, ...times) || history.at(-1)?.createTime
}

/** Since when it has been open, once that is worth telling and no deadline says more. */
export function ageText({ stateString, deadline, createTime }: TaskEvent, now = new Date()): string {
  const isOld = daysBeforeToday(createTime, now) > 1
  return isOld && !deadline && stateString !== 'done' ? timeAgo(createTime, now.getTime()) : ''
}

/** Nothing for what is as urgent as most. */
export const priorityText = ({ priority }: Pick<TaskEvent, 'priority'>): string =>
  priority && priority !== 'normal'
    ? lang.labelled(lang.t('Priority:', 'tasks'), lang.t(`priority_${priority}`, 'tasks'))
    : ''

/** When it is due, and its state. An open entry that has a deadline needs no word for being open. */
export function openMarks(entry: Timed, now = new Date()): Mark[] {
  const due = dueMark(entry, now)
  const state = entry.stateString
  const says = !due || (state !== 'inProgress' && state !== 'expired')
  return [...(due ? [due] : []), ...(says ? [stateMark(state)] : [])]
}

/** The state of what is overdue doesn't tell whether anybody has accepted it. */
function isUntaken({ stateString, recipients }: Pick<TaskEvent, 'stateString' | 'recipients'>): boolean {
  const states = recipients.map(one => one.stateString)
  return stateString === 'expired' && states.includes('pending') && !states.includes('inProgress')
}

/** 0 also for what was done yesterday: that isn't worth counting. */
function doneDaysAgo(entry: Done, now: Date): number {
  const since = doneSince(entry)
  const days = since ? daysBeforeToday(since, now) : 0
  return days > 1 ? days : 0
}

/** All marks in their order. */
export function marksOf(entry: TaskEvent, now = new Date()): Mark[] {
  const days = doneDaysAgo(entry, now)
  if (days) {
    const text = lang.tn('done one day ago', 'done %count days ago', days, 'tasks', { '%count': days })
    return [{ text, tone: 'done' }]
  }
  return openMarks(isUntaken(entry) ? { ...entry, stateString: 'pending' } : entry, now)
}

/** Of a series: nobody makes up for it any more, and what was done stands for that day. */
export const isOfFormerDay = (entry: Pick<TaskEvent, 'repeat' | 'deadline'>, now = new Date()) =>
  entry.deadline > 0 && repeats(entry) && dateDiffInDays(dateOf(entry.deadline), now) > 0

/** So many days ago, nobody counts back to which one it was. */
const longAgo = 14

/** All days of a series have one name: in a list, what was done lately and what is long gone by tell their day. */
export function dayInSeries(entry: Done & Pick<TaskEvent, 'deadline' | 'repeat'>, now = new Date()): Mark[] {
  const { deadline } = entry
  const isOtherDay = deadline > 0 && repeats(entry) && dateDiffInDays(now, dateOf(deadline)) !== 0
  const isSaid = !isDone(entry) || doneDaysAgo(entry, now) > 0
  if (!isOtherDay || (isSaid && daysBeforeToday(deadline, now) < longAgo)) return []
  return [{ text: dueTime(deadline, now), tone: 'open', isTime: true }]
}

/** The whole time, with the zone's name for those who are elsewhere than the hotel. */
export function deadlineText(time: number, quorlID: Id): string {
  const text = getDateTimeText(time)
  return inDifferentTimezone(quorlID) ? `${text} ${timeZoneText(dateOf(time))}` : text
}
