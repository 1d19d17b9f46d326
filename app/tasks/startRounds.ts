import { waitingChanges } from '@/core/waiting/waitingChanges.ts'
import { sendWaiting } from '@/entries/uploads/sendKept.ts'
import { watch } from 'vue'
import { answerQueue } from './checklists/answers/answerQueue.ts'
import { askBeforeLogout, sendAll } from './checklists/answers/askBeforeLogout.ts'
import { deviceLog } from './checklists/answers/deviceLog.ts'

let isStarted = false

/**
 * Starts sending what was queued offline. Each change is sent after the checklist answers that were given before it.
 */
export function startRounds() {
  if (isStarted) return
  isStarted = true
  answerQueue.start()
  waitingChanges.start(answerQueue.sendTexts, sendWaiting)
  // Changes that wait for a photo are sent as soon as it is uploaded.
  watch(
    () => deviceLog.value.waiting.length,
    (now, before) => now < before && void waitingChanges.send(),
  )
  askBeforeLogout()
}

/** Sends everything before a session ends, which may be as soon as the page has loaded. */
export function endRounds() {
  startRounds()
  return sendAll()
}
