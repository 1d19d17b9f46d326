import { waitingChanges } from '@/core/requests/waitingChanges.ts'
import { answerQueue } from './checklists/answers/answerQueue.ts'
import { askBeforeLogout } from './checklists/answers/askBeforeLogout.ts'

/** What was done on a round without a connection goes out, each step behind the answers that were given before it. */
export function startRounds() {
  answerQueue.start()
  waitingChanges.start(answerQueue.retrySending)
  askBeforeLogout()
}
