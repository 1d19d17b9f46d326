import { spawn } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { password } from '../e2e/server.ts'

const root = fileURLToPath(new URL('..', import.meta.url))

/** Starts a separate server on any free port. */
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
