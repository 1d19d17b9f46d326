import { watch } from 'vue'
import { events } from '../events.ts'
import { user } from '../session/user.ts'
import { isOnline } from '../requests/network.ts'

/**
 * Result of an attempt to send an item.
 * `gone`: it has left the queue, because it was accepted, rejected or discarded.
 * `held up`: it stays, and so do later items for the same resource.
 * `offline`: all items stay. The next attempt follows after a delay, or on reconnecting.
 */
export type AttemptResult = 'gone' | 'held up' | 'offline'

interface OutboxOptions<Item> {
  /** Name of the lock between browser tabs: they share the queue, but only one at a time may send it. */
  name: string
  /** The store of the queue. Nothing is sent unless it belongs to the signed-in user. */
  store: { isOfCurrentUser(): boolean }
  /** Returns the queued items, the oldest first. */
  queuedItems: () => Item[]
  resourceOf: (item: Item) => string
  /** Whether this outbox sends the item. Only needed if several outboxes share one queue. */
  isOwn?: (item: Item) => boolean
  attempt: (item: Item) => Promise<AttemptResult>
}

const firstRetryDelayMs = 5_000
const maxRetryDelayMs = 120_000

/**
 * Sends queued items one by one, the oldest first. An item has to wait for older ones of the same resource, even if
 * another outbox sends those (`isOwn`).
 *
 * A pass tries all items once. It starts when one is added, after each login, when the app resumes, and on
 * reconnecting. As long as items are left, another pass follows after 5 seconds, then 10, and so on up to 2 minutes.
 *
 * A pass needs the lock `name`, so it waits while another tab is sending. That tab usually sends its items, too.
 */
export function outbox<Item>({
  name,
  store,
  queuedItems,
  resourceOf,
  isOwn = () => true,
  attempt,
}: OutboxOptions<Item>) {
  let running: Promise<void> | undefined
  /** Whether this tab has the lock and is sending. Items that are added meanwhile are sent in the same pass. */
  let isSending = false
  /** Whether `send()` was called since the current pass began, so that another pass has to follow. */
  let isPassRequested = false
  let retryDelayMs = firstRetryDelayMs
  let timer: ReturnType<typeof setTimeout> | undefined
  /**
   * Whether the device was online during the last pass. If not, reconnecting starts the next pass at once. Otherwise,
   * items that have failed wait for their retry delay.
   */
  let wasOnline = false

  /** Returns the oldest item that can be sent now. The items of `blocked` resources have to wait. */
  function findNext(blocked?: Set<string>): Item | undefined {
    const waitingResources = new Set(blocked)
    for (const item of queuedItems()) {
      const resource = resourceOf(item)
      if (!waitingResources.has(resource) && isOwn(item)) return item
      // Later items of the same resource have to wait for this one.
      waitingResources.add(resource)
    }
    return undefined
  }
  async function sendQueued() {
    const blocked = new Set<string>()
    wasOnline = isOnline.value
    isSending = true
    try {
      while (store.isOfCurrentUser()) {
        const next = findNext(blocked)
        if (!next) return
        const result = await attempt(next)
        if (result === 'offline') return
        if (result === 'gone') retryDelayMs = firstRetryDelayMs
        else blocked.add(resourceOf(next))
      }
    } finally {
      isSending = false
    }
  }
  async function run() {
    do {
      isPassRequested = false
      await (navigator.locks ? navigator.locks.request(name, sendQueued) : sendQueued())
    } while (isPassRequested)
  }

  /** Starts a pass over all items, or another one after the current pass. */
  function send(): Promise<void> {
    clearTimeout(timer)
    isPassRequested = true
    running ??= run().finally(() => {
      running = undefined
      if (!findNext() || !store.isOfCurrentUser()) return
      timer = setTimeout(send, retryDelayMs)
      retryDelayMs = Math.min(retryDelayMs * 2, maxRetryDelayMs)
    })
    return running
  }

  return {
    send,
    /**
     * Starts a pass unless one is running. Call this when an item was added, or can be sent now because another outbox
     * has sent the one before it. A running pass includes it; if that pass fails, the item waits for the next retry.
     */
    ensureRunning() {
      if (!isSending) void send()
    },
    start() {
      if (user.isLoggedIn()) void send()
      events.on('loginComplete', () => void send())
      events.on('resumeApp', () => void send())
      watch(isOnline, online => {
        if (!online || wasOnline) return
        // The connection failed, not the items: don't make them wait for the long delay.
        retryDelayMs = firstRetryDelayMs
        if (running) {
          // The current pass has a connection from now on.
          wasOnline = true
        } else {
          void send()
        }
      })
    },
  }
}
