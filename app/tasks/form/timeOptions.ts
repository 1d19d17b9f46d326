import { lang } from '@/i18n/lang.ts'
import type { Choice } from '@/ui/inputs/formFields.ts'
import { isTask, type TaskForm } from './taskForm.ts'

const minutes = [5, 15, 30]
const hours = [1, 2, 3, 6, 8, 10]
const days = [1, 2, 3, 5, 7, 10, 14, 30, 45, 60, 90, 120]

const of = (count: number) => ({ '%number': count })

/** "no" or minutes, as texts. */
export const remindOptions = (): Choice[] => [
  { value: 'no', label: lang.t('never', 'tasks') },
  { value: '0', label: lang.t('at deadline', 'tasks') },
  ...minutes.map(count => ({
    value: String(count),
    label: lang.tn('1 minute before deadline', '%number minutes before deadline', count, 'tasks', of(count)),
  })),
  ...hours.map(count => ({
    value: String(count * 60),
    label: lang.tn('1 hour before deadline', '%number hours before deadline', count, 'tasks', of(count)),
  })),
  ...days.map(count => ({
    value: String(count * 1440),
    label: lang.tn('1 day before deadline', '%number days before deadline', count, 'tasks', of(count)),
  })),
]

export const escalationOptions = (): Choice[] => [
  ...minutes.map(count => ({
    value: String(count),
    label: lang.tn('1 minute', '%number minutes', count, 'tasks', of(count)),
  })),
  ...hours.map(count => ({
    value: String(count * 60),
    label: lang.tn('1 hour', '%number hours', count, 'tasks', of(count)),
  })),
  ...[...days, 180].map(count => ({
    value: String(count * 1440),
    label: lang.tn('1 day', '%number days', count, 'tasks', of(count)),
  })),
]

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
