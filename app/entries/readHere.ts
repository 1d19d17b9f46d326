import { outbox } from '@/core/waiting/outbox.ts'
import { isOffline } from '@/core/requests/refusal.ts'
import { personalLog } from '@/core/waiting/personalLog.ts'
import { askForEntry } from './readAhead.ts'

interface Read {
  path: string
  body?: object
  /** When this device asked for what she has read. */
  askedAt?: number
}

const log = personalLog('readHere', { entries: [] as Read[] })
const isSame = (one: Read, other: Read) => JSON.stringify(one) === JSON.stringify(other)
const without = (entries: Read[], read: Read) => entries.filter(one => !isSame(one, read))

const { start, send } = outbox<Read>({
  name: 'readHere',
  log,
  waiting: () => log.value.entries,
  thingOf: ({ path }) => path,
  async attempt(next) {
    const failure = await askForEntry(next.path, next.body, false, next.askedAt).catch((reason: unknown) => reason)
    if (isOffline(failure)) return 'offline'
    log.change(({ entries }) => ({ entries: without(entries, next) }))
    return 'gone'
  },
})

/**
 * What somebody has read where there was no connection: asked for once more, it is no longer new to her, and its author
 * knows that she has read it. What has happened there since is still new.
 */
export const readHere = {
  start,
  add(read: Read) {
    log.change(({ entries }) => ({ entries: [...without(entries, read), read] }))
    void send()
  },
}
