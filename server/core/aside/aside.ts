import { Readable } from 'node:stream'
import { isMainThread } from 'node:worker_threads'
import type { Crafts } from '../paper/paperwork.ts'
import type { InThread } from './inThread.ts'
import { inThreads } from './inThreads.ts'
import { nextTurn } from './nextTurn.ts'
import { requireAsker } from './turns.ts'

type Paperwork = typeof import('../paper/paperwork.ts')

/** Two, so that a single enormous paper keeps nobody else from theirs. */
const atDesk = inThreads<Paperwork>(new URL('../paper/paperwork.ts', import.meta.url), 2)
let lastJob = 0

/** Many things a few at a time; in between others have their answers. */
export async function* inPieces<One>(all: One[], size: number) {
  for (let at = 0; at < all.length; at += size) {
    yield all.slice(at, at + size)
    await nextTurn()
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
  async function make({ addParts, make }: InThread<Paperwork> | Paperwork) {
    requireAsker()
    for await (const piece of pieces) await addParts(job, piece)
    const { buffer, byteOffset, byteLength } = await make(job, name, settings)
    // A view of it: to copy a large file takes a fifth of a second.
    return Buffer.from(buffer, byteOffset, byteLength)
  }
  // Whoever works in another thread already keeps nobody waiting.
  return isMainThread ? atDesk(make) : make(await import('../paper/paperwork.ts'))
}

const sliceSize = 65_536

/** For large answers: whatever packs them would copy one that comes in a single piece, and hold up the others. */
export function inSlices(answer: Uint8Array): Readable {
  function* slices() {
    for (let at = 0; at < answer.length; at += sliceSize) yield answer.subarray(at, at + sliceSize)
  }
  return Readable.from(slices())
}
