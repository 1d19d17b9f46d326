import { makeid } from '@/core/random.ts'
import { outbox } from '@/core/requests/outbox.ts'
import { toSeconds } from '@/core/time/dateTexts.ts'
import type { QuestRespondAnswer } from '@api/checklists.ts'
import { getCurrentScope, onScopeDispose } from 'vue'
import {
  add,
  forget,
  noteUpload,
  postpone,
  refuse,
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
/** Whatever is added now goes out in the same round. */
let isSending = false

const now = () => toSeconds(new Date())
const isWaiting = (place?: string) => deviceLog.value.waiting.some(one => !place || one.place === place)

/** Sends one answer. Tells whether those behind it may follow. */
async function sendNext(next: WaitingAnswer): Promise<'go on' | 'stuck' | 'offline'> {
  const outcome = await sendAnswer(next, upload => deviceLog.change(log => noteUpload(log, next, upload)))
  if (outcome.kind === 'offline' || outcome.kind === 'fault') {
    deviceLog.change(log => postpone(log, next, now(), outcome.kind === 'fault'))
    return outcome.kind === 'fault' ? 'stuck' : 'offline'
  }
  if (outcome.kind === 'refused') {
    deviceLog.change(log => refuse(log, next, outcome.reasons, outcome.existing))
    return 'go on'
  }
  const { answer } = outcome
  deviceLog.change(log => take(log, next, answer.changes?.new ?? [responseOf(next)]))
  for (const listener of [...listeners]) listener(next, answer)
  return 'go on'
}

/** One answer at a time and in their order; where one has to wait, the other checklists go on. */
async function sendAll(): Promise<boolean> {
  const stuck = new Set<string>()
  let isAny = false
  isSending = true
  try {
    while (deviceLog.isOurs()) {
      const next = deviceLog.value.waiting.find(({ place }) => !stuck.has(place))
      const result = next && (await sendNext(next))
      if (!next || result === 'offline') break
      if (result === 'stuck') stuck.add(next.place)
      else isAny = true
    }
    return isAny
  } finally {
    isSending = false
  }
}

const { start, send } = outbox({ name: 'checklistAnswers', log: deviceLog, isEmpty: () => !isWaiting(), sendAll })

/**
 * The answers to checklists on their way to the server, whatever screen they were given on. They are on the device
 * before anything is sent, leave in their order, and stay until the server has taken them or has said why not.
 */
export const answerQueue = {
  /** Answers of the last time go out by themselves, now and with every later login. */
  start,

  add(answer: Omit<WaitingAnswer, 'key'>) {
    deviceLog.change(log => add(log, { ...answer, key: makeid() }))
    if (!isSending) void send()
  },
  /** Its author has seen why it was refused. */
  forget: (answer: RefusedAnswer) => deviceLog.change(log => forget(log, answer)),

  /** Tries again at once. Tells whether nothing of this checklist, or of any, waits any more. */
  async retrySending(place?: string): Promise<boolean> {
    if (isWaiting(place)) await send()
    return !isWaiting(place)
  },

  /** Ends with the component in which it is called. */
  onTaken(listener: Listener) {
    listeners.add(listener)
    if (getCurrentScope()) onScopeDispose(() => listeners.delete(listener))
  },
}
