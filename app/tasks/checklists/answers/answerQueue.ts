import { makeid } from '@/core/random.ts'
import { outbox, type Attempt } from '@/core/waiting/outbox.ts'
import { toSeconds } from '@/core/time/dateTexts.ts'
import type { QuestRespondAnswer } from '@api/tasks/checklists.ts'
import { getCurrentScope, onScopeDispose } from 'vue'
import {
  add,
  forget,
  hasFiles,
  hold,
  noteUpload,
  postpone,
  refuse,
  release,
  responseOf,
  take,
  type RefusedAnswer,
  type WaitingAnswer,
} from './answerLog.ts'
import { deviceLog } from './deviceLog.ts'
import { sendAnswer } from './sendAnswer.ts'

/** Tells those who show a checklist that the server has taken an answer. */
type Listener = (sent: WaitingAnswer, answer: QuestRespondAnswer) => void

const listeners = new Set<Listener>()

const now = () => toSeconds(new Date())
const countWaiting = (place?: string) => deviceLog.value.waiting.filter(one => !place || one.place === place).length

async function attempt(next: WaitingAnswer): Promise<Attempt> {
  const outcome = await sendAnswer(next, upload => deviceLog.change(log => noteUpload(log, next, upload)))
  if (outcome.kind === 'offline' || outcome.kind === 'fault') {
    deviceLog.change(log => postpone(log, next, now(), outcome.kind === 'fault'))
    return outcome.kind === 'fault' || hasFiles(next) ? 'held up' : 'offline'
  }
  if (outcome.kind === 'refused') {
    const { reasons, existing, files = next.files } = outcome
    deviceLog.change(log => refuse(log, { ...next, files }, reasons, existing))
  } else {
    const { answer } = outcome
    deviceLog.change(log => take(log, next, answer.changes?.new ?? [responseOf(next)]))
    for (const listener of [...listeners]) listener(next, answer)
  }
  goOn(next.place)
  return 'gone'
}

/** Each checklist waits for the first of its answers, in whichever line that is. */
const line = (name: string, isOwn: (answer: WaitingAnswer) => boolean) =>
  outbox({
    name,
    log: deviceLog,
    waiting: () => deviceLog.value.waiting,
    thingOf: ({ place }) => place,
    isOwn,
    attempt,
  })
const words = line('checklistAnswers', one => !hasFiles(one))
const photos = line('checklistPhotos', hasFiles)

function goOn(place: string) {
  const next = deviceLog.value.waiting.find(one => one.place === place)
  if (next) (hasFiles(next) ? photos : words).goOn()
}

/**
 * The answers to checklists on their way to the server, whatever screen they were given on. They are on the device
 * before anything is sent, leave in their order, and stay until the server has taken them or has said why not.
 */
export const answerQueue = {
  /** Answers of the last time go out by themselves, now and with every later login. */
  start() {
    words.start()
    photos.start()
  },

  add(answer: Omit<WaitingAnswer, 'key'>) {
    deviceLog.change(log => add(log, { ...answer, key: makeid() }))
    goOn(answer.place)
  },
  /** It stays here until `release` is called for its checklist. */
  hold: (answer: Omit<WaitingAnswer, 'key'>) => deviceLog.change(log => hold(log, { ...answer, key: makeid() })),
  release(place: string) {
    if (!deviceLog.value.held.some(one => one.place === place)) return
    deviceLog.change(log => release(log, place, now()))
    goOn(place)
  },
  /** Its author has seen why it was refused. */
  forget: (answer: RefusedAnswer) => deviceLog.change(log => forget(log, answer)),

  /** Tries again at once. Tells whether nothing of this checklist, or of any, waits any more. */
  async retrySending(place?: string): Promise<boolean> {
    let before: number
    do {
      before = countWaiting(place)
      if (before) await Promise.all([words.send(), photos.send()])
      // What waited in one line for the other can follow now.
    } while (countWaiting(place) < before)
    return !countWaiting(place)
  },
  /** The same for those who don't wait until a photo is there. */
  async sendWords(place: string): Promise<boolean> {
    if (countWaiting(place)) await words.send()
    return !countWaiting(place)
  },

  /** Ends with the component in which it is called. */
  onTaken(listener: Listener) {
    listeners.add(listener)
    if (getCurrentScope()) onScopeDispose(() => listeners.delete(listener))
  },
}
