import { watch } from 'vue'
import { events } from '../events.ts'
import { user } from '../session/user.ts'
import { isOnline } from './network.ts'

interface Waiting {
  /** Names the queue for the other tabs: they share what waits, and only one may send it. */
  name: string
  /** For whoever is signed in now. */
  log: { isOurs(): boolean }
  isEmpty: () => boolean
  /** Sends what can be sent, in its order. Tells whether the server took any. */
  sendAll: () => Promise<boolean>
}

const firstPause = 5_000
const longestPause = 120_000

/** Sends what waits on the device: at once, with each login, when the app comes back, and when there is a connection. */
export function outbox({ name, log, isEmpty, sendAll }: Waiting) {
  let running: Promise<void> | undefined
  /** Somebody has asked for another round. */
  let isWanted = false
  let pause = firstPause
  let timer: ReturnType<typeof setTimeout> | undefined
  /** The last round had one at some time: what didn't get through all the same waits for its turn. */
  let hadConnection = false

  async function round() {
    hadConnection = isOnline.value
    if (await sendAll()) pause = firstPause
  }
  async function run() {
    do {
      isWanted = false
      await (navigator.locks ? navigator.locks.request(name, round) : round())
    } while (isWanted)
  }

  function send(): Promise<void> {
    clearTimeout(timer)
    isWanted = true
    running ??= run().finally(() => {
      running = undefined
      if (isEmpty() || !log.isOurs()) return
      timer = setTimeout(send, pause)
      pause = Math.min(pause * 2, longestPause)
    })
    return running
  }

  return {
    send,
    start() {
      if (user.isLoggedIn()) void send()
      events.on('loginComplete', () => void send())
      events.on('resumeApp', () => void send())
      watch(isOnline, online => {
        if (!online) return
        if (running) hadConnection = true
        else if (!hadConnection) void send()
      })
    },
  }
}
