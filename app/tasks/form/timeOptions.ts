import { lang } from '@/i18n/lang.ts'
import type { Choice } from '@/ui/inputs/formFields.ts'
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

export const escalationOptions = (): Choice[] => spanChoices(escalationTimes())

type Base = TaskForm['escalationType']

/** From when the time can run. What repeats was created long ago. */
export function escalationBases({ deadline, repeat }: Pick<TaskForm, 'deadline' | 'repeat'>, type: string): Base[] {
  if (!isTask(type)) return ['createTime']
  return [...(repeat.useRepeats ? [] : ['createTime' as const]), ...(deadline === null ? [] : ['deadline' as const])]
}

export const escalationChoices = (bases: Base[]): Choice[] =>
  bases.map(value => ({
    value,
    label: value === 'createTime' ? lang.t('after creation', 'tasks') : lang.t('after deadline', 'tasks'),
  }))
