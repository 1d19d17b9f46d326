import { watch } from 'vue'
import { events } from '../events.ts'
import { user } from '../session/user.ts'
import { isOnline } from '../requests/network.ts'

/** What became of an attempt to send something: it left, or it stays and holds up what is done with the same thing, or all. */
export type Attempt = 'gone' | 'held up' | 'offline'

interface Waiting<One> {
  /** Names the queue for the other tabs: they share what waits, and only one may send it. */
  name: string
  /** For whoever is signed in now. */
  log: { isOurs(): boolean }
  /** In the order in which it was done. */
  waiting: () => One[]
  thingOf: (one: One) => string
  /** Where several outboxes share what waits: what leaves by this one. */
  isOwn?: (one: One) => boolean
  attempt: (one: One) => Promise<Attempt>
}

const firstPause = 5_000
const longestPause = 120_000

/**
 * Sends what waits on the device: at once, with each login, when the app comes back, and when there is a connection. One
 * leaves after the other, in their order; where one has to stay, only what is done with the same thing waits behind it.
 */
export function outbox<One>({ name, log, waiting, thingOf, isOwn = () => true, attempt }: Waiting<One>) {
  let running: Promise<void> | undefined
  /** Whatever is added now leaves in the same round. */
  let isUnderWay = false
  /** Somebody has asked for another round. */
  let isWanted = false
  let pause = firstPause
  let timer: ReturnType<typeof setTimeout> | undefined
  /** The last round had one at some time: what didn't get through all the same waits for its turn. */
  let hadConnection = false

  function findNext(heldUp?: Set<string>) {
    const behind = new Set(heldUp)
    return waiting().find(one => {
      const isFirst = !behind.has(thingOf(one))
      behind.add(thingOf(one))
      return isFirst && isOwn(one)
    })
  }
  async function round() {
    const heldUp = new Set<string>()
    hadConnection = isOnline.value
    isUnderWay = true
    try {
      while (log.isOurs()) {
        const next = findNext(heldUp)
        const outcome = next && (await attempt(next))
        if (!next || outcome === 'offline') return
        if (outcome === 'gone') pause = firstPause
        else heldUp.add(thingOf(next))
      }
    } finally {
      isUnderWay = false
    }
  }
  async function run() {
    do {
      isWanted = false
      await (navigator.locks ? navigator.locks.request(name, round) : round())
    } while (isWanted)
  }

  /** Tries all of it again. */
  function send(): Promise<void> {
    clearTimeout(timer)
    isWanted = true
    running ??= run().finally(() => {
      running = undefined
      if (!findNext() || !log.isOurs()) return
      timer = setTimeout(send, pause)
      pause = Math.min(pause * 2, longestPause)
    })
    return running
  }

  return {
    send,
    /** Something was added that can wait for the next round where this one fails. */
    goOn: () => void (isUnderWay || send()),
    start() {
      if (user.isLoggedIn()) void send()
      events.on('loginComplete', () => void send())
      events.on('resumeApp', () => void send())
      watch(isOnline, online => {
        if (!online || hadConnection) return
        // It was the connection that failed, not what waits.
        pause = firstPause
        if (running) hadConnection = true
        else void send()
      })
    },
  }
}
