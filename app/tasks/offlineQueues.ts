import { pendingChanges } from '@/core/offline/pendingChanges.ts'
import { uploadQueuedFiles } from '@/entries/uploads/uploadQueuedFiles.ts'
import { watch } from 'vue'
import { answerQueue } from './checklists/answers/answerQueue.ts'
import { askBeforeLogout, sendAll } from './checklists/answers/askBeforeLogout.ts'
import { answerStore } from './checklists/answers/answerStore.ts'

let isStarted = false

/**
 * Starts sending what was queued offline. Each change is sent after the checklist answers that were given before it.
 */
export function startOfflineQueues() {
  if (isStarted) return
  isStarted = true
  answerQueue.start()
  pendingChanges.start({ sendAnswers: answerQueue.sendTexts, uploadFiles: uploadQueuedFiles })
  // Changes that wait for a photo are sent as soon as it is uploaded.
  watch(
    () => answerStore.value.waiting.length,
    (count, previousCount) => {
      if (count < previousCount) void pendingChanges.send()
    },
  )
  askBeforeLogout()
}

/**
 * Sends all queued changes before the session ends. That may be as soon as the page has loaded, so the queues are
 * started first.
 */
export function flushOfflineQueues() {
  startOfflineQueues()
  return sendAll()
}
