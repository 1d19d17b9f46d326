import { lang } from '@/i18n/lang.ts'
import { formatPercent } from '@api/numbers.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'

type WithChecklistCounts = Pick<TaskEvent, 'clMeta' | 'options'>

/** Returns the progress of a checklist, such as "2/5". If each recipient answers all items, it is a percentage. */
export function checklistProgress({ clMeta, options }: WithChecklistCounts) {
  if (!clMeta?.questCount) return undefined
  const { questCount, problem, recipients } = clMeta
  const doneCount = Number(clMeta.done) || 0
  const problems = problem
    ? lang.tn('1 problem', '%number problems', Number(problem), 'tasks', { '%number': Number(problem) })
    : ''

  if (options.finishType === 'all') {
    const answerCount = questCount * (recipients || 0)
    const percent = answerCount ? Math.round((doneCount / answerCount) * 100) : 0
    const short = formatPercent(percent, lang.locale())
    const text = lang.t('%donePercent done', 'tasks', { '%donePercent': short })
    return { short, problems, text: lang.list([text, problems]) }
  }
  const short = `${doneCount}/${questCount}`
  const text = lang.t('%doneFraction done', 'tasks', { '%doneFraction': short })
  return { short, problems, text: lang.list([text, problems]) }
}

/** Whether items of a checklist are unanswered, according to the counts that lists contain. */
export function isIncomplete({ clMeta, options }: WithChecklistCounts): boolean {
  if (!clMeta?.questCount) return false
  const { questCount, recipients, done, problem, skipped } = clMeta
  const answersPerItem = options.finishType === 'all' ? recipients || 1 : 1
  const answerCount = (Number(done) || 0) + (Number(problem) || 0) + (Number(skipped) || 0)
  return answerCount < questCount * answersPerItem
}
