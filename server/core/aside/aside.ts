import { Readable } from 'node:stream'
import { setImmediate } from 'node:timers/promises'
import type { Crafts } from '../paper/paperwork.ts'
import { inThread } from './inThread.ts'

/** Two, so that a single enormous paper keeps nobody else from theirs. */
const desks = [1, 2].map(() => ({
  paperwork: inThread<typeof import('../paper/paperwork.ts')>(new URL('../paper/paperwork.ts', import.meta.url)),
  jobs: 0,
}))
let lastJob = 0

/** Many things a few at a time; in between others have their answers. */
export async function* inPieces<One>(all: One[], size: number) {
  for (let at = 0; at < all.length; at += size) {
    yield all.slice(at, at + size)
    await setImmediate()
  }
}

/**
 * Makes a large file in another thread, so that nobody waits for it but the one who asked. Its parts are handed over in
 * pieces, for whoever reads many at once holds the others up as well.
 */
export async function makeAside<Name extends keyof Crafts>(
  name: Name,
  settings: Crafts[Name][0],
  pieces: Iterable<Crafts[Name][1][]> | AsyncIterable<Crafts[Name][1][]>,
): Promise<Buffer> {
  const job = ++lastJob
  const desk = desks.reduce((free, one) => (one.jobs < free.jobs ? one : free))
  desk.jobs++
  try {
    for await (const piece of pieces) await desk.paperwork.addParts(job, piece)
    return Buffer.from(await desk.paperwork.make(job, name, settings))
  } finally {
    desk.jobs--
  }
}

const sliceSize = 65_536

/** For large answers: whatever packs them would copy one that comes in a single piece, and hold up the others. */
export function inSlices(answer: Uint8Array): Readable {
  function* slices() {
    for (let at = 0; at < answer.length; at += sliceSize) yield answer.subarray(at, at + sliceSize)
  }
  return Readable.from(slices())
}
