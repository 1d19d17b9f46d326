import { fork } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'

export const password = 'winter coat 7 lamps'

/** Lets a server, with its threads, live when the tests do. */
export const sameClock = ['--import', new URL('clock.ts', import.meta.url).href]

/** Opens hotels one at a time; `open` gives the address of the next. */
export function startHost() {
  const child = fork(fileURLToPath(new URL('host.ts', import.meta.url)), { execArgv: sameClock })
  const ended = once(child, 'exit').then(([code]) => {
    throw new Error(`The server ended by itself, with ${code}.`)
  })
  ended.catch(() => undefined)
  async function ask(message: Record<string, string> | 'close') {
    const answer = once(child, 'message')
    child.send(message)
    return String((await Promise.race([answer, ended]))[0])
  }
  return {
    open: (dataDir: string, settings: Record<string, string> = {}) =>
      ask({ DATA_DIR: dataDir, DEMO_PASSWORD: password, LOG_LEVEL: 'error', ...settings }),
    close: () => ask('close'),
    end: () => child.kill(),
  }
}
