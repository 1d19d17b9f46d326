import type { QuestRespondAnswer } from '@api/tasks/checklists.ts'
import { onScopeDispose, watch } from 'vue'
import type { PendingAnswer } from './localAnswers.ts'

/** How long to wait for the server to confirm that the checklist is complete. */
const confirmTimeoutMs = 3000

/**
 * Asks the user once, after answering the last open item, whether all is done: when the server confirms that the
 * checklist is complete, or without that (`ask`) if it takes too long or there is no connection. Other viewers are not
 * asked.
 *
 * Returns a function to call for each confirmed answer, which says whether to ask now.
 */
export function useLastAnswer(openItems: () => number, sending: () => PendingAnswer[], ask: () => void) {
  /** `due`: the last answer is on its way. `asked`: the user was asked without waiting for the server. */
  let question: 'none' | 'due' | 'asked' = 'none'
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(timer))

  function askNow() {
    clearTimeout(timer)
    if (question !== 'due') return
    question = 'asked'
    ask()
  }
  watch(openItems, (open, before) => {
    clearTimeout(timer)
    const unsent = sending()
    question = !open && before > 0 && unsent.length ? 'due' : 'none'
    // A problem may open the form of a follow-up entry when the server has confirmed it: don't ask before.
    if (unsent.every(({ request }) => request.state !== 'problem')) timer = setTimeout(askNow, confirmTimeoutMs)
  })
  watch(
    () => sending().filter(({ responseTime }) => responseTime).length,
    (count, before) => count > before && askNow(),
  )

  /** `isInDoubt`: whether an item still has an implausible reading, which the server doesn't know. */
  return ({ request, responseTime }: PendingAnswer, { info }: QuestRespondAnswer, isInDoubt: boolean): boolean => {
    const hasMore = sending().length > 0
    // An implausible reading had kept an item open that the server counts as answered, so the server doesn't report
    // that the checklist was completed by confirming the reading.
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
