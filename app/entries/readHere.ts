import { outbox } from '@/core/requests/outbox.ts'
import { isOffline } from '@/core/requests/refusal.ts'
import { personalLog } from '@/core/store/personalLog.ts'
import { askForEntry } from './readAhead.ts'

interface Read {
  path: string
  body?: object
}

const log = personalLog('readHere', { entries: [] as Read[] })
const isSame = (one: Read, other: Read) => JSON.stringify(one) === JSON.stringify(other)
const without = (entries: Read[], read: Read) => entries.filter(one => !isSame(one, read))

async function sendAll() {
  let isAny = false
  while (log.isOurs()) {
    const [next] = log.value.entries
    const failure = next && (await askForEntry(next.path, next.body, false).catch((reason: unknown) => reason))
    if (!next || isOffline(failure)) break
    log.change(({ entries }) => ({ entries: without(entries, next) }))
    isAny = true
  }
  return isAny
}

const { start, send } = outbox({ name: 'readHere', log, isEmpty: () => !log.value.entries.length, sendAll })

/**
 * What somebody has read where there was no connection: asked for once more, it is no longer new to her, and its author
 * knows that she has read it.
 */
export const readHere = {
  start,
  add(read: Read) {
    log.change(({ entries }) => ({ entries: [...without(entries, read), read] }))
    void send()
  },
}
