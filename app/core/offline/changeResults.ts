import { shallowReactive } from 'vue'
import type { PendingChange } from './localChanges.ts'

/** The response of the server, or its reason for rejecting the change. */
export interface ChangeResult {
  response?: { since?: number }
  failure?: unknown
}

/** Called without `response` if the server rejected the change. */
type ResultListener = (change: PendingChange, response?: unknown) => void
const listeners = new Set<ResultListener>()

/** Settles the promise of a screen that waits for the response to its change. */
interface WaitingScreen {
  resolve(response: unknown): void
  reject(failure: unknown): void
}
const maxWaitMs = 6_000
/** The screens that wait for a response, by the key of their change. */
const waitingScreens = shallowReactive(new Map<string, WaitingScreen>())
function takeWaitingScreen(key: string) {
  const screen = waitingScreens.get(key)
  waitingScreens.delete(key)
  return screen
}

const reloadCallbacks = new Set<() => unknown>()
/** Changes that are sent within this time (in milliseconds) cause a single reload. */
const reloadBatchMs = 300
let reloadTimer: ReturnType<typeof setTimeout> | undefined

/** Passes the result of each pending change to the screen that waits for it, or else to all open pages. */
export const changeResults = {
  deliver(change: PendingChange, { response, failure }: ChangeResult) {
    const screen = takeWaitingScreen(change.key)
    if (screen) return failure ? screen.reject(failure) : screen.resolve(response)
    for (const listener of [...listeners]) listener(change, response)
    changeResults.reloadPages()
  },
  reloadPages() {
    reloadTimer ??= setTimeout(() => {
      reloadTimer = undefined
      for (const read of [...reloadCallbacks]) void read()
    }, reloadBatchMs)
  },

  isAwaited: (key: string) => waitingScreens.has(key),
  isAnyAwaited: () => waitingScreens.size > 0,
  /** Rejects if the server rejects the change. Resolves with undefined after six seconds, or after `stopWaiting()`. */
  waitFor<Reply>(key: string): Promise<Reply | undefined> {
    setTimeout(changeResults.stopWaiting, maxWaitMs, key)
    return new Promise((resolve, reject) => waitingScreens.set(key, { resolve, reject }))
  },
  /** Tells the waiting screen to go on without a response. The result will go to all pages. */
  stopWaiting: (key: string) => takeWaitingScreen(key)?.resolve(undefined),
  stopAllWaiting: () => [...waitingScreens.keys()].forEach(changeResults.stopWaiting),

  /** Subscribes to the results of changes that no screen waited for. Returns the unsubscribe function. */
  onResult(listener: ResultListener) {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  },
  /**
   * Calls `read` after changes were sent that no screen waited for, or that another tab has sent. Calls it once for
   * several of them. Returns the unsubscribe function.
   */
  reloadAfterChanges(read: () => unknown) {
    reloadCallbacks.add(read)
    return () => void reloadCallbacks.delete(read)
  },
}
