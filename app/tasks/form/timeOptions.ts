import { getDateTimeText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import type { FieldOption, FormField } from '@/ui/forms/formFields.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { counted, escalationTimes, spanChoices, timeSteps } from '../timeSpans.ts'
import { isTask, type TaskForm } from './taskForm.ts'

/** Returns the options for a reminder. Their values are "no", or minutes before the deadline as text. */
export const remindOptions = (): FieldOption[] => [
  { value: 'no', label: lang.t('never', 'tasks') },
  { value: '0', label: lang.t('at deadline', 'tasks') },
  ...spanChoices(
    timeSteps(
      count => lang.tn('1 minute before deadline', '%number minutes before deadline', count, 'tasks', counted(count)),
      count => lang.tn('1 hour before deadline', '%number hours before deadline', count, 'tasks', counted(count)),
      count => lang.tn('1 day before deadline', '%number days before deadline', count, 'tasks', counted(count)),
      120,
    ),
  ),
]

/** Returns a warning if the time of a reminder is over already. */
export function lateReminderWarning(deadline: number | null, minutesBefore: string): string | undefined {
  if (deadline === null) return undefined
  const reminderTime = deadline - Number(minutesBefore) * 60
  return reminderTime * 1000 <= Date.now() ? lang.t('This time has already passed.', 'news') : undefined
}

/**
 * Returns the warnings of these fields with their labels, to be shown while the card is collapsed. Returns none if the
 * deadline itself is over.
 */
export function lateReminderWarnings(deadline: number | null, fields: (FormField | undefined)[]): string[] {
  const isAhead = Number(deadline) * 1000 > Date.now()
  if (!isAhead) return []
  return fields.flatMap(field => (field?.hint ? lang.labelled(field.label ?? '', field.hint) : []))
}

type Timing = Pick<TaskForm, 'deadline' | 'repeat'>

/**
 * Returns the option that keeps the escalation of an edited entry. If it counts from the deadline, it moves with the
 * deadline.
 */
function keptEscalation({ deadline }: Timing, { detailMeta, escalationTime }: TaskEvent): FieldOption {
  const { escalationType, escalationTime: minutes } = detailMeta ?? {}
  const isAfterDeadline = escalationType === 'deadline' && deadline !== null && Number(minutes) >= 0
  const time = isAfterDeadline ? deadline + Number(minutes) * 60 : escalationTime
  const label = time
    ? lang.t('Keep escalation at %dateTime', 'tasks', { '%dateTime': getDateTimeText(time) })
    : lang.t('Keep escalation: None', 'tasks')
  return { value: 'keep', label }
}

/**
 * The options for when an unfinished task is escalated. `changed` is the task if one is edited: its current escalation
 * can be kept.
 */
export const escalationOptions = (timing: Timing, changed?: TaskEvent): FieldOption[] => [
  ...(changed ? [keptEscalation(timing, changed)] : []),
  { value: 'no', label: lang.t('Don’t notify anyone', 'tasks') },
  ...spanChoices(escalationTimes()),
]

type Base = TaskForm['escalationType']

/**
 * Returns from which moment the escalation time can count. For a series, that is only the deadline, because the series
 * may have been created long ago.
 */
export function escalationBases({ deadline, repeat }: Timing, type: string): Base[] {
  if (deadline === null) return ['createTime']
  if (repeat.useRepeats) return ['deadline']
  return isTask(type) ? ['createTime', 'deadline'] : ['createTime']
}

/** Returns the options for the moment from which the escalation time counts. */
export function escalationChoices(bases: Base[], isNew: boolean): FieldOption[] {
  const labels: Record<Base, string> = {
    createTime: isNew ? lang.t('after creation', 'tasks') : lang.t('after edit', 'tasks'),
    deadline: lang.t('after deadline', 'tasks'),
  }
  return bases.map(value => ({ value, label: labels[value] }))
}
