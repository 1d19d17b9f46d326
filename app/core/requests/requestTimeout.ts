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

/** Aborts a request that makes no progress for `limitMs`, or when `giveUp` resolves. */
export function requestTimeout(giveUp: Promise<unknown> | undefined, limitMs = defaultTimeoutMs) {
  const controller = new AbortController()
  const abort = () => controller.abort()
  let timer = setTimeout(abort, limitMs)
  function restart(timeoutMs: number) {
    clearTimeout(timer)
    timer = setTimeout(abort, timeoutMs)
  }
  void giveUp?.then(abort)
  return {
    signal: controller.signal,
    /** Restarts the timeout, since data was sent. `bufferedBytes` of it may still be in a buffer of the network. */
    moved(bufferedBytes = 0) {
      const transferMs = bufferedBytes / bytesPerMs
      restart(Math.max(limitMs, Math.min(limitMs + transferMs, responseTimeoutMs)))
    },
    /** Restarts the timeout, since the response has begun. */
    answers: (isFile: boolean) => restart(isFile ? fileTimeoutMs : Math.max(limitMs, responseTimeoutMs)),
    end: () => clearTimeout(timer),
  }
}
