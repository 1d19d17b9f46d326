/** A phone with one bar may wait for ever: a request is given up when nothing has moved for so long. */
const usual = 30_000
/** The server works on a file for a while before its first byte comes. */
export const forFiles = 10 * 60_000

export interface Patience {
  signal: AbortSignal
  /** Something has come or gone: the time begins anew. */
  moved(): void
  end(): void
}

/** Ends a request on which nothing moves any more, or that `giveUp` says nobody waits for. */
export function patient(giveUp: Promise<unknown> | undefined, limit = usual): Patience {
  const control = new AbortController()
  const stop = () => control.abort()
  let timer = setTimeout(stop, limit)
  void giveUp?.then(stop)
  return {
    signal: control.signal,
    moved() {
      clearTimeout(timer)
      timer = setTimeout(stop, limit)
    },
    end: () => clearTimeout(timer),
  }
}

/** The same answer, which tells of each piece that comes. */
export function watched(response: Response, moved: () => void): Response {
  if (!response.body) return response
  const pieces = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(piece, next) {
      moved()
      next.enqueue(piece)
    },
  })
  return new Response(response.body.pipeThrough(pieces), response)
}
