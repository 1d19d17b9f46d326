import { getDateTimeText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import type { Choice, FormField } from '@/ui/forms/formFields.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { counted, escalationTimes, spanChoices, timeSteps } from '../timeSpans.ts'
import { isTask, type TaskForm } from './taskForm.ts'

/** "no" or minutes, as texts. */
export const remindOptions = (): Choice[] => [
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

/** Says of a reminder so many minutes before a time that nobody will hear it. */
export const lateReminder = (time: number | null, minutes: string): string | undefined =>
  time !== null && (time - Number(minutes) * 60) * 1000 <= Date.now()
    ? lang.t('This time has already passed.', 'news')
    : undefined

/** The same in one line, for a card that is folded. Who is late altogether knows it. */
export const lateReminders = (time: number | null, fields: (FormField | undefined)[]): string[] =>
  Number(time) * 1000 > Date.now()
    ? fields.flatMap(field => (field?.hint ? lang.labelled(field.label ?? '', field.hint) : []))
    : []

type Timing = Pick<TaskForm, 'deadline' | 'repeat'>

/** What an entry that is changed keeps. What counts from its deadline moves along with it. */
function keptEscalation({ deadline }: Timing, { detailMeta, escalationTime }: TaskEvent): Choice {
  const { escalationType, escalationTime: minutes } = detailMeta ?? {}
  const isAfterDeadline = escalationType === 'deadline' && deadline !== null && Number(minutes) >= 0
  const time = isAfterDeadline ? deadline + Number(minutes) * 60 : escalationTime
  const label = time
    ? lang.t('Keep escalation at %dateTime', 'tasks', { '%dateTime': getDateTimeText(time) })
    : lang.t('Keep escalation: None', 'tasks')
  return { value: 'keep', label }
}

/** `changed` is the entry that the form changes. */
export const escalationOptions = (timing: Timing, changed?: TaskEvent): Choice[] => [
  ...(changed ? [keptEscalation(timing, changed)] : []),
  { value: 'no', label: lang.t('Tell nobody', 'tasks') },
  ...spanChoices(escalationTimes()),
]

type Base = TaskForm['escalationType']

/** From when the time can run. What repeats was created long ago. */
export function escalationBases({ deadline, repeat }: Timing, type: string): Base[] {
  if (deadline === null) return ['createTime']
  if (repeat.useRepeats) return ['deadline']
  return isTask(type) ? ['createTime', 'deadline'] : ['createTime']
}

export const escalationChoices = (bases: Base[], isNew: boolean): Choice[] => {
  const atOnce = isNew ? lang.t('after creation', 'tasks') : lang.t('after edit', 'tasks')
  return bases.map(value => ({ value, label: value === 'createTime' ? atOnce : lang.t('after deadline', 'tasks') }))
}
