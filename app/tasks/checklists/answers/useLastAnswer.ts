import type { QuestRespondAnswer } from '@api/tasks/checklists.ts'
import { onScopeDispose, watch } from 'vue'
import type { WaitingAnswer } from './answerLog.ts'

/** How long to wait for the server to confirm that the checklist is complete. */
const confirmTimeoutMs = 3000

/**
 * Calls `ask` once after the user's last answer: when the server confirms that the checklist is complete, or without
 * that if it takes too long or there is no connection. Other viewers are not asked.
 */
export function useLastAnswer(openItems: () => number, sending: () => WaitingAnswer[], ask: () => void) {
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
    // A problem may open a form first.
    if (unsent.every(({ request }) => request.state !== 'problem')) timer = setTimeout(askNow, confirmTimeoutMs)
  })
  watch(
    () => sending().filter(({ responseTime }) => responseTime).length,
    (count, before) => count > before && askNow(),
  )

  /**
   * Whether to ask the user, now that the server has confirmed an answer. The server doesn't know of implausible
   * readings (`isInDoubt`).
   */
  return ({ request, responseTime }: WaitingAnswer, { info }: QuestRespondAnswer, isInDoubt: boolean): boolean => {
    const hasMore = sending().length > 0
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
