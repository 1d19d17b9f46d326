/** Timeout in milliseconds for requests without progress. On a weak connection, they might hang forever. */
const defaultTimeoutMs = 30_000
/**
 * Timeout for receiving a response. It is long, since the browser reports no progress between the start and the end.
 */
const responseTimeoutMs = 2 * 60_000
/** Speed of a slow, shared connection, in bytes per millisecond. */
const bytesPerMs = 30
/** Timeout for requests of files: the server may take long to create the file, and a weak connection to transfer it. */
export const fileTimeoutMs = 10 * 60_000

/** Aborts a request that makes no progress for `limit` milliseconds, or when `giveUp` resolves. */
export function requestTimeout(giveUp: Promise<unknown> | undefined, limit = defaultTimeoutMs) {
  const control = new AbortController()
  const stop = () => control.abort()
  let timer = setTimeout(stop, limit)
  function restart(time: number) {
    clearTimeout(timer)
    timer = setTimeout(stop, time)
  }
  void giveUp?.then(stop)
  return {
    signal: control.signal,
    /** Restarts the timeout, since data was sent. `held` bytes of it may still be in a buffer of the network. */
    moved: (held = 0) => restart(Math.max(limit, Math.min(limit + held / bytesPerMs, responseTimeoutMs))),
    answers: (isFile: boolean) => restart(isFile ? fileTimeoutMs : Math.max(limit, responseTimeoutMs)),
    end: () => clearTimeout(timer),
  }
}
