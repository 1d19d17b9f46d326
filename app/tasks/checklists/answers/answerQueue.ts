import { makeid } from '@/core/random.ts'
import { outbox, type AttemptResult } from '@/core/offline/outbox.ts'
import { toSeconds } from '@/core/time/dateTexts.ts'
import type { QuestRespondAnswer } from '@api/tasks/checklists.ts'
import { getCurrentScope, onScopeDispose } from 'vue'
import {
  add,
  discardRejected,
  hasFiles,
  hold,
  storeUpload,
  postpone,
  reject,
  release,
  responseOf,
  confirm,
  type RejectedAnswer,
  type PendingAnswer,
} from './localAnswers.ts'
import { answerStore } from './answerStore.ts'
import { sendAnswer } from './sendAnswer.ts'

/** Called when the server has confirmed an answer. */
type Listener = (sent: PendingAnswer, answer: QuestRespondAnswer) => void

const listeners = new Set<Listener>()

const now = () => toSeconds(new Date())
const countWaiting = (place?: string) =>
  answerStore.value.waiting.filter(answer => !place || answer.place === place).length

/** Sends an answer, and stores the outcome. */
async function attempt(next: PendingAnswer): Promise<AttemptResult> {
  const outcome = await sendAnswer(next, upload => answerStore.change(local => storeUpload(local, next, upload)))
  switch (outcome.kind) {
    case 'offline':
      answerStore.change(local => postpone(local, next, now(), false))
      // An upload may fail on a weak connection, while the answers of other checklists get through.
      return hasFiles(next) ? 'held up' : 'offline'
    case 'fault':
      answerStore.change(local => postpone(local, next, now(), true))
      return 'held up'
    case 'refused': {
      const { reasons, existing, files = next.files } = outcome
      answerStore.change(local => reject(local, { ...next, files }, reasons, existing))
      break
    }
    case 'taken': {
      const { answer } = outcome
      answerStore.change(local => confirm(local, next, answer.changes?.new ?? [responseOf(next)]))
      for (const listener of [...listeners]) listener(next, answer)
    }
  }
  sendNext(next.place)
  return 'gone'
}

/**
 * Creates a queue for a part of the answers. All answers of a checklist are sent in order, even if they are in
 * different queues.
 */
const createQueue = (name: string, isOwn: (answer: PendingAnswer) => boolean) =>
  outbox({
    name,
    store: answerStore,
    queuedItems: () => answerStore.value.waiting,
    resourceOf: ({ place }) => place,
    isOwn,
    attempt,
  })
const textQueue = createQueue('checklistAnswers', answer => !hasFiles(answer))
const fileQueue = createQueue('checklistPhotos', hasFiles)

/** Starts the queue that has to send the next answer of a checklist. */
function sendNext(place: string) {
  const next = answerStore.value.waiting.find(answer => answer.place === place)
  if (!next) return
  const queue = hasFiles(next) ? fileQueue : textQueue
  queue.ensureRunning()
}

/**
 * Sends checklist answers to the server, whatever page they were given on. Each is stored on the device first, sent in
 * order, and kept until the server has confirmed or rejected it.
 */
export const answerQueue = {
  /** Starts sending answers, now and after every login. This includes answers from earlier sessions. */
  start() {
    textQueue.start()
    fileQueue.start()
  },

  add(answer: Omit<PendingAnswer, 'key'>) {
    answerStore.change(local => add(local, { ...answer, key: makeid() }))
    sendNext(answer.place)
  },
  /** Stores an answer, but doesn't send it until `release()` is called for its checklist. */
  hold: (answer: Omit<PendingAnswer, 'key'>) => answerStore.change(local => hold(local, { ...answer, key: makeid() })),
  release(place: string) {
    if (!answerStore.value.held.some(answer => answer.place === place)) return
    answerStore.change(local => release(local, place, now()))
    sendNext(place)
  },
  /** Deletes a rejected answer after the user has seen the reason. */
  forget: (answer: RejectedAnswer) => answerStore.change(local => discardRejected(local, answer)),

  /**
   * Sends the queued answers of a checklist immediately, or of all checklists if `place` is missing. Returns true if
   * none are left.
   */
  async retrySending(place?: string): Promise<boolean> {
    let countBefore: number
    do {
      countBefore = countWaiting(place)
      if (countBefore) await Promise.all([textQueue.send(), fileQueue.send()])
      // Repeat this as long as it helps, since answers in one queue may have waited for an answer in the other.
    } while (countWaiting(place) < countBefore)
    return !countWaiting(place)
  },
  /** Like `retrySending()`, but doesn't wait for photos. */
  async sendTexts(place: string): Promise<boolean> {
    if (countWaiting(place)) await textQueue.send()
    return !countWaiting(place)
  },

  /** Calls the listener when an answer was confirmed, until the current component is unmounted. */
  onConfirmed(listener: Listener) {
    listeners.add(listener)
    if (getCurrentScope()) onScopeDispose(() => listeners.delete(listener))
  },
}
