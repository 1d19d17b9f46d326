import { waitingChanges } from '@/core/waiting/waitingChanges.ts'
import { sendWaiting } from '@/entries/uploads/sendKept.ts'
import { watch } from 'vue'
import { answerQueue } from './checklists/answers/answerQueue.ts'
import { askBeforeLogout, sendAll } from './checklists/answers/askBeforeLogout.ts'
import { deviceLog } from './checklists/answers/deviceLog.ts'

let isStarted = false

/** What was done on a round without a connection goes out, each step behind the answers that were given before it. */
export function startRounds() {
  if (isStarted) return
  isStarted = true
  answerQueue.start()
  waitingChanges.start(answerQueue.sendWords, sendWaiting)
  // What waits for a photo follows it at once.
  watch(
    () => deviceLog.value.waiting.length,
    (now, before) => now < before && void waitingChanges.send(),
  )
  askBeforeLogout()
}

/** The same before a session ends, which may be as soon as the page begins. */
export function endRounds() {
  startRounds()
  return sendAll()
}
