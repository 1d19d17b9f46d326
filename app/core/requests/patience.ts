/** A phone with one bar may wait for ever: a request is given up when nothing has moved for so long. */
const usual = 30_000
/** The browser doesn't tell how an answer comes in, only that it begins and has ended. */
const untilEnd = 2 * 60_000
/** Bytes a millisecond, on a line that many share. */
const slowest = 30
/** The server works on a file for a while, and a bad line on its many pieces. */
export const forFiles = 10 * 60_000

/** Ends a request on which nothing moves any more, or that `giveUp` says nobody waits for. */
export function patient(giveUp: Promise<unknown> | undefined, limit = usual) {
  const control = new AbortController()
  const stop = () => control.abort()
  let timer = setTimeout(stop, limit)
  function wait(time: number) {
    clearTimeout(timer)
    timer = setTimeout(stop, time)
  }
  void giveUp?.then(stop)
  return {
    signal: control.signal,
    /** Something has left: the time begins anew. So many bytes may be held by the line. */
    moved: (held = 0) => wait(Math.max(limit, Math.min(limit + held / slowest, untilEnd))),
    answers: (isFile: boolean) => wait(isFile ? forFiles : Math.max(limit, untilEnd)),
    end: () => clearTimeout(timer),
  }
}
