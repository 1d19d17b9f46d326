import { fork, spawn } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'

export const password = 'winter coat 7 lamps'

const root = fileURLToPath(new URL('..', import.meta.url))

/** A hotel server of one's own, on any free port. */
export async function startServer(dataDir: string, settings: Record<string, string> = {}) {
  const child = spawn(process.execPath, ['server/main.ts'], {
    cwd: root,
    env: { ...process.env, HOST: '127.0.0.1', PORT: '0', DATA_DIR: dataDir, DEMO_PASSWORD: password, ...settings },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  const ended = new Promise<void>(done => child.once('close', () => done()))
  const address = await new Promise<string>((found, failed) => {
    let output = ''
    const read = (data: Buffer) => {
      output += data
      const line = /^\s*(http:\/\/\S+:\d+)\/?\s*$/m.exec(output)
      if (line) found(line[1]!)
    }
    child.stdout.on('data', read)
    child.stderr.on('data', read)
    child.once('close', () => failed(new Error(`The server ended at its start:\n${output}`)))
  })
  return {
    address,
    async stop(signal: NodeJS.Signals = 'SIGTERM') {
      child.kill(signal)
      await ended
    },
  }
}

/** Opens hotels one at a time; `open` gives the address of the next. */
export function startHost() {
  const child = fork(fileURLToPath(new URL('host.ts', import.meta.url)))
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
      ask({ DATA_DIR: dataDir, DEMO_PASSWORD: password, ...settings }),
    close: () => ask('close'),
    end: () => child.kill(),
  }
}
