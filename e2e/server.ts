import { fork } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'

export const password = 'winter coat 7 lamps'

/** Node options that give a server and its worker threads the clock of the tests. */
export const clockOptions = ['--import', new URL('clock.ts', import.meta.url).href]

/** Starts a process that runs one test hotel at a time. `open` starts the next hotel, and returns its address. */
export function startHost() {
  const child = fork(fileURLToPath(new URL('host.ts', import.meta.url)), { execArgv: clockOptions })
  const ended = once(child, 'exit').then(([code]) => {
    throw new Error(`The server ended by itself, with ${code}.`)
  })
  ended.catch(() => undefined)
  async function sendToHost(message: Record<string, string> | 'close') {
    const answer = once(child, 'message')
    child.send(message)
    return String((await Promise.race([answer, ended]))[0])
  }
  return {
    open: (dataDir: string, settings: Record<string, string> = {}) =>
      sendToHost({ DATA_DIR: dataDir, DEMO_PASSWORD: password, LOG_LEVEL: 'error', ...settings }),
    close: () => sendToHost('close'),
    end: () => child.kill(),
  }
}
