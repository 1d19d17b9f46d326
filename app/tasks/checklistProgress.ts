import { lang } from '@/i18n/lang.ts'
import { formatPercent } from '@api/numbers.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'

type WithChecklistCounts = Pick<TaskEvent, 'clMeta' | 'options'>

/** Returns the progress of a checklist, such as "2/5". If each recipient answers all items, it is a percentage. */
export function checklistProgress({ clMeta, options }: WithChecklistCounts) {
  if (!clMeta?.questCount) return undefined
  const { questCount, problem } = clMeta
  const done = Number(clMeta.done) || 0
  const isForEachRecipient = options.finishType === 'all'
  const all = isForEachRecipient ? questCount * (clMeta.recipients || 0) : questCount
  const percent = all ? Math.round((done / all) * 100) : 0
  const short = isForEachRecipient ? formatPercent(percent, lang.locale()) : `${done}/${questCount}`
  const text = isForEachRecipient
    ? lang.t('%donePercent done', 'tasks', { '%donePercent': short })
    : lang.t('%doneFraction done', 'tasks', { '%doneFraction': short })
  const problems = problem
    ? lang.tn('1 problem', '%number problems', Number(problem), 'tasks', { '%number': Number(problem) })
    : ''
  return { short, problems, text: lang.list([text, problems]) }
}

/** Whether items of a checklist are unanswered, according to the counts that lists contain. */
export function isIncomplete({ clMeta, options }: WithChecklistCounts): boolean {
  if (!clMeta?.questCount) return false
  const { questCount, recipients, done, problem, skipped } = clMeta
  const needed = questCount * (options.finishType === 'all' ? recipients || 1 : 1)
  const answered = [done, problem, skipped].reduce((sum, count) => sum + (Number(count) || 0), 0)
  return answered < needed
}
