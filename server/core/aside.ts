import type { TableCell } from 'pdfmake/interfaces.js'
import { once } from 'node:events'
import { setImmediate } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { Worker } from 'node:worker_threads'
import type { ListPage, PdfPage, PdfPart } from './pdf.ts'
import type { Cell, SheetForm } from './spreadsheet.ts'
import { minute } from './time.ts'

/** What is made aside, each from its settings and from parts that come bit by bit. */
interface Crafts {
  makePdf: [settings: PdfPage, part: PdfPart]
  makeListPdf: [settings: ListPage, row: TableCell[]]
  makeSheet: [settings: SheetForm, row: Cell[]]
}

const mostThreads = 2
const longestWork = 5 * minute * 1000
const longestIdle = minute * 1000

/** Threads that have nothing to do, with what ends them. It takes a second until a new one has all it needs. */
const idle = new Map<Worker, NodeJS.Timeout>()
let running = 0
const waiting: (() => void)[] = []

function takeThread(): Worker {
  for (const [thread, end] of idle) {
    idle.delete(thread)
    clearTimeout(end)
    thread.ref()
    return thread
  }
  const thread = new Worker(fileURLToPath(new URL('./asideWorker.ts', import.meta.url)))
  // Whoever waits for it hears of a failure, too.
  thread.on('error', () => undefined)
  thread.once('exit', () => idle.delete(thread))
  return thread
}

function keepThread(thread: Worker) {
  // Neither of them keeps a server from ending.
  thread.unref()
  idle.set(thread, setTimeout(() => void thread.terminate(), longestIdle).unref())
}

/** Many things a few at a time; in between others have their answers. */
export async function* inPieces<One>(all: One[], size: number) {
  for (let at = 0; at < all.length; at += size) {
    yield all.slice(at, at + size)
    await setImmediate()
  }
}

/**
 * Makes a large file in a thread of its own, so that nobody waits for it but the one who asked. Its parts are handed over
 * in pieces, for whoever reads many at once holds the others up as well.
 */
export async function makeAside<Name extends keyof Crafts>(
  name: Name,
  settings: Crafts[Name][0],
  pieces: Iterable<Crafts[Name][1][]> | AsyncIterable<Crafts[Name][1][]>,
): Promise<Buffer> {
  if (running === mostThreads) await new Promise<void>(done => waiting.push(done))
  else running++
  const patience = new AbortController()
  const timer = setTimeout(() => patience.abort(), longestWork)
  let thread: Worker | undefined
  try {
    thread = takeThread()
    const made = once(thread, 'message', { signal: patience.signal }) as Promise<[Uint8Array]>
    made.catch(() => undefined)
    for await (const piece of pieces) thread.postMessage(piece)
    thread.postMessage({ name, settings })
    const [{ buffer, byteOffset, byteLength }] = await made
    keepThread(thread)
    return Buffer.from(buffer, byteOffset, byteLength)
  } catch (failure) {
    void thread?.terminate()
    throw failure
  } finally {
    clearTimeout(timer)
    const next = waiting.shift()
    if (next) next()
    else running--
  }
}
