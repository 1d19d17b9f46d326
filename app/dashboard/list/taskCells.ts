import { jsonToRecipients } from '@/core/house/recipients.ts'
import { people } from '@/core/house/people.ts'
import { quorls } from '@/core/house/quorls.ts'
import { timeAgo } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import { checklistProgress } from '@/tasks/checklistProgress.ts'
import { categoryText, locationText } from '@/tasks/taskPlace.ts'
import { deadlineText, dueMark, isDone, marksOf, priorityText } from '@/tasks/taskState.ts'
import type { TaskEvent } from '@api/tasks.ts'
import type { Cell } from './cell.ts'

function recipientsText({ realRecipients }: TaskEvent): string {
  if (realRecipients?.all) return lang.t('All', 'tasks')
  const names = jsonToRecipients(realRecipients).map(({ name }) => name)
  return names.join(', ') || lang.t('no default recipients', 'tasks')
}

/** What a row can say of a task, a repair, a guest request, or an entry of a hotel's own tool. */
export const taskCells: Record<string, Cell<TaskEvent>> = {
  title: { label: () => lang.t('Title', 'dashboard'), text: ({ title }) => title },
  location: { label: () => lang.t('Location', 'dashboard'), text: locationText },
  category: { label: () => lang.t('Type', 'dashboard'), text: categoryText },
  quorl: { label: () => lang.t('Hotel', 'dashboard'), text: ({ quorlID }) => quorls.getName(quorlID) },
  user: { label: () => lang.t('Who wrote it', 'dashboard'), text: ({ createrID }) => people.fromName(createrID) },
  recipients: { label: () => lang.t('Recipients', 'dashboard'), text: recipientsText },
  date: { label: () => lang.t('When it was written', 'dashboard'), text: ({ createTime }) => timeAgo(createTime) },
  priority: { label: () => lang.t('Priority', 'dashboard'), text: priorityText },
  checklistInfo: {
    label: () => lang.t('Checklist', 'dashboard'),
    text: entry => checklistProgress(entry)?.text,
  },
  comments: {
    label: () => lang.t('Comments', 'dashboard'),
    text: ({ commentCount = 0 }) =>
      commentCount
        ? lang.tn('One comment', '%count comments', commentCount, 'tasks', { '%count': commentCount })
        : undefined,
  },
  deadline: {
    label: () => lang.t('Deadline', 'dashboard'),
    text: ({ deadline }) => (deadline ? deadlineText(deadline) : undefined),
  },
  daysToDeadline: { label: () => lang.t('Days to the deadline', 'dashboard'), marks: entry => [dueMark(entry)] },
  doneDays: {
    label: () => lang.t('When it was done', 'dashboard'),
    marks: entry => (isDone(entry) ? marksOf(entry) : []),
  },
  state: { label: () => lang.t('State', 'dashboard'), marks: entry => marksOf(entry) },
}
