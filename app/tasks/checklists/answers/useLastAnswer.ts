import type { QuestRespondAnswer } from '@api/tasks/checklists.ts'
import { onScopeDispose, watch } from 'vue'
import type { WaitingAnswer } from './answerLog.ts'

/** So long, in milliseconds, she waits for the server to say that her list is complete. */
const patience = 3000

/**
 * Whoever gives the last answer is asked once whether all is done: when the server has said so, and without its word where
 * that takes long or there is no connection. Nobody is asked who only looks on.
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
    const own = sending()
    question = !open && before > 0 && own.length ? 'due' : 'none'
    // A problem may lead to a form first.
    if (own.every(({ request }) => request.state !== 'problem')) timer = setTimeout(askNow, patience)
  })
  watch(
    () => sending().filter(({ responseTime }) => responseTime).length,
    (count, before) => count > before && askNow(),
  )

  /** Whether she is to be asked now that the server has taken an answer. It knows of no reading in doubt. */
  return ({ request, responseTime }: WaitingAnswer, { info }: QuestRespondAnswer, isInDoubt: boolean): boolean => {
    const isRest = sending().length > 0
    const wasInDoubt = question === 'due' && !isRest && (request.formerResponse?.state ?? 'unset') !== 'unset'
    const isComplete = !responseTime && !isInDoubt && (info === 'checklistCompleted' || wasInDoubt)
    const isNews = isComplete && question !== 'asked'
    if (isComplete || !isRest) {
      clearTimeout(timer)
      question = 'none'
    }
    return isNews
  }
}
