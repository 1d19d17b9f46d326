import type { QuestRespondAnswer } from '@api/tasks/checklists.ts'
import { onScopeDispose, watch } from 'vue'
import type { PendingAnswer } from './localAnswers.ts'

/** Maximum time to wait for the server to confirm that the checklist is complete. */
const confirmTimeoutMs = 3000

/**
 * Asks the user once, after answering the last open item, whether the task is done. The question comes when the server
 * confirms that the checklist is complete, or by `ask` if that takes too long or there is no connection. Other viewers
 * are not asked.
 *
 * Returns a function to call for each confirmed answer. It returns whether to ask now.
 */
export function useLastAnswer(openItems: () => number, sending: () => PendingAnswer[], ask: () => void) {
  /**
   * `none`: items are still open, or the question is settled. `due`: the last answer is being sent. `asked`: the user was
   * asked before the server had confirmed it.
   */
  let question: 'none' | 'due' | 'asked' = 'none'
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(timer))

  function askNow() {
    clearTimeout(timer)
    if (question !== 'due') return
    question = 'asked'
    ask()
  }
  watch(openItems, (openCount, previousCount) => {
    clearTimeout(timer)
    const unsentAnswers = sending()
    const hasAnsweredLast = openCount === 0 && previousCount > 0 && unsentAnswers.length > 0
    question = hasAnsweredLast ? 'due' : 'none'
    // After a problem, wait for the server: the form of a follow-up entry may open when the problem is confirmed.
    const hasProblem = unsentAnswers.some(({ request }) => request.state === 'problem')
    if (!hasProblem) timer = setTimeout(askNow, confirmTimeoutMs)
  })
  // An answer is delayed, so there is probably no connection.
  watch(
    () => sending().filter(({ responseTime }) => responseTime).length,
    (delayedCount, previousCount) => {
      if (delayedCount > previousCount) askNow()
    },
  )

  /**
   * Call this for each confirmed answer. `isInDoubt` is whether an item still has an implausible reading, which the
   * server doesn't know. Returns whether to ask now if the task is done.
   */
  return ({ request, responseTime }: PendingAnswer, { info }: QuestRespondAnswer, isInDoubt: boolean): boolean => {
    const hasMore = sending().length > 0
    // An item with an implausible reading was shown as open, although the server had counted it as answered. So when
    // the user confirms the reading, the server doesn't report that this completes the checklist.
    const wasInDoubt = question === 'due' && !hasMore && (request.formerResponse?.state ?? 'unset') !== 'unset'
    const isComplete = !responseTime && !isInDoubt && (info === 'checklistCompleted' || wasInDoubt)
    const shouldAsk = isComplete && question !== 'asked'
    if (isComplete || !hasMore) {
      clearTimeout(timer)
      question = 'none'
    }
    return shouldAsk
  }
}
