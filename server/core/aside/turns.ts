import type { FastifyRequest } from 'fastify'
import { AsyncLocalStorage } from 'node:async_hooks'
import { Refusal } from '../refusal.ts'

type Who = string | number

/** Whose request is served, wherever work for it is done. None, where the server does something by itself. */
export const served = new AsyncLocalStorage<FastifyRequest>()

function whoIsServed(): Who {
  const request = served.getStore()
  return request?.session?.userID ?? request?.ip ?? ''
}

/** For work of which only her answer has something: it needn't begin when she has gone. */
export function requireAsker() {
  if (served.getStore()?.socket.destroyed) throw new Refusal(400, 'canceled')
}

interface Line {
  running: number
  waiting: (() => void)[]
}

/**
 * A place for heavy work, so many pieces at once. People take turns there: whoever wants much waits for it herself, and
 * leaves a place to the others, however long hers takes.
 */
export function inTurns(atOnce: number, each = Math.max(1, atOnce - 1)) {
  /** Whose turn comes first stands first. */
  const lines = new Map<Who, Line>()
  let running = 0

  function callNext() {
    for (const [who, line] of lines) {
      if (running >= atOnce) return
      if (!line.waiting.length || line.running >= each) continue
      lines.delete(who)
      lines.set(who, line)
      line.running++
      running++
      line.waiting.shift()!()
    }
  }

  return async function turn<T>(work: () => T | Promise<T>, who = whoIsServed()): Promise<T> {
    const line = lines.get(who) ?? { running: 0, waiting: [] }
    lines.set(who, line)
    await new Promise<void>(begin => {
      line.waiting.push(begin)
      callNext()
    })
    try {
      return await work()
    } finally {
      line.running--
      running--
      lines.delete(who)
      if (line.running || line.waiting.length) lines.set(who, line)
      callNext()
    }
  }
}
