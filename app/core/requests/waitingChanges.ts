import { makeid } from '../random.ts'
import { personalLog } from '../store/personalLog.ts'
import { ajax } from './ajax.ts'
import { outbox } from './outbox.ts'
import { failureText, isOffline, isPassing } from './refusal.ts'
import type { FailedReply } from './reply.ts'

/** Something that was done where there was no connection, such as a charge, and is done once the server has it. */
export interface WaitingChange {
  key: string
  path: string
  body: object
  /** In words, for her who did it. */
  title: string
  /** The room or machine on whose page it shows until then, such as "asset 7". */
  about: string
  /** Where it is typed anew when it no longer fits what is there. */
  formUrl?: string
  /** Why the server didn't take it. */
  refusal?: string
  /** Sent as it is, it never will be taken. */
  isOutdated?: boolean
}

const log = personalLog('waitingChanges', { changes: [] as WaitingChange[] })
const listeners = new Set<(sent: WaitingChange) => void>()
const edit = (change: (all: WaitingChange[]) => WaitingChange[]) =>
  log.change(({ changes }) => ({ changes: change(changes) }))
const remove = ({ key }: WaitingChange) => edit(all => all.filter(one => one.key !== key))

/** Tells whether those behind it may follow. */
async function sendNext(next: WaitingChange): Promise<boolean> {
  try {
    await ajax(next.path).change(next.body, { key: next.key })
    remove(next)
  } catch (failure) {
    if (isOffline(failure) || isPassing(failure)) return false
    const refusal = failureText(failure)
    const isOutdated = (failure as FailedReply).status === 409
    edit(all => all.map(one => (one.key === next.key ? { ...one, refusal, isOutdated } : one)))
  }
  for (const listener of [...listeners]) listener(next)
  return true
}

async function sendAll() {
  let isAny = false
  while (log.isOurs()) {
    const next = waitingChanges.waiting[0]
    if (!next || !(await sendNext(next))) break
    isAny = true
  }
  return isAny
}

const { start, send } = outbox({
  name: 'waitingChanges',
  log,
  isEmpty: () => !waitingChanges.waiting.length,
  sendAll,
})

/** They are on the device before anything is sent, leave in their order, and stay until the server has judged them. */
export const waitingChanges = {
  get waiting() {
    return log.value.changes.filter(({ refusal }) => !refusal)
  },
  get refused() {
    return log.value.changes.filter(({ refusal }) => refusal)
  },
  isKept: log.isKept,
  start,
  add(change: Omit<WaitingChange, 'key'>) {
    edit(all => [...all, { ...change, key: makeid() }])
    void send()
  },
  send,
  retry(refused: WaitingChange) {
    edit(all => all.map(one => (one.key === refused.key ? { ...one, refusal: undefined } : one)))
    void send()
  },
  /** Its author has seen why it was refused. */
  forget: remove,
  /** Hears of each that the server has judged; ends when the returned function is called. */
  onJudged(listener: (sent: WaitingChange) => void) {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  },
}
