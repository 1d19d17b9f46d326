import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createServer, type AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { fileURLToPath } from 'node:url'
import { expect, onTestFinished, test } from 'vitest'
import { temporaryFolder } from './testing/fixture.ts'

function run(environment: Record<string, string>) {
  const child = spawn(process.execPath, [fileURLToPath(new URL('main.ts', import.meta.url))], {
    env: { PATH: process.env.PATH, ...environment },
  })
  onTestFinished(() => void child.kill('SIGKILL'))
  return child
}

/** Starts a real server, and reads from its words where it is and how to sign in. */
async function start(environment: Record<string, string>) {
  const child = run({ PORT: '0', ...environment })
  let words = ''
  for await (const chunk of child.stdout.iterator({ destroyOnReturn: false })) {
    words += chunk
    if (/^Password .*\n/m.test(words)) break
  }
  const address = /^http:\/\/127\.0\.0\.1:\d+\/$/m.exec(words)![0]
  const ask = async (path: string, body?: object, headers: Record<string, string> = {}) => {
    const method = body ? 'POST' : 'GET'
    const type = { 'content-type': 'application/json' }
    const answer = await fetch(address + path, { method, headers: { ...type, ...headers }, body: JSON.stringify(body) })
    return answer.json()
  }
  const stop = async (signal: 'SIGTERM' | 'SIGKILL') => {
    child.kill(signal)
    return (await once(child, 'exit'))[0]
  }
  return {
    address,
    password: /^Password +(\S+)$/m.exec(words)?.[1],
    ask,
    signIn: (username: string, password = '') => ask('user/json-login', { username, password }),
    stop,
  }
}

// Each start of a real server takes a moment.
const patience = { timeout: 30_000 }

test('what was answered with success outlives a killed server', patience, async () => {
  const DATA_DIR = temporaryFolder()
  const first = await start({ DATA_DIR })
  expect(first.password).toMatch(/^[a-z]+-[a-z]+-[a-z]+-\d{4}$/)
  const { sessionID, xsrf_token } = await first.signIn('admin', first.password)
  const headers = { 'X-Si': sessionID, 'X-XSRF-TOKEN': xsrf_token }
  const change = { userID: 3, role: 'night', externalOptions: null }
  expect(await first.ask('admin/changeRole', change, headers)).toEqual({ success: true })
  await first.stop('SIGKILL')

  const second = await start({ DATA_DIR })
  expect(second.password).toBeUndefined()
  const { users } = await second.ask('user.json', undefined, headers)
  expect(users[3]).toMatchObject({ name: 'Front desk', role: 'night' })
  expect(Object.keys(users)).toHaveLength(60)
  expect(await second.stop('SIGTERM')).toBe(0)
})

test('a port that is taken is told in one line', patience, async () => {
  const other = createServer().listen(0, '127.0.0.1')
  onTestFinished(() => void other.close())
  await once(other, 'listening')
  const { port } = other.address() as AddressInfo
  const late = run({ DATA_DIR: temporaryFolder(), PORT: String(port) })
  expect(await text(late.stderr)).toBe(`Port ${port} is taken. Choose another one, such as PORT=${port + 1}.\n`)
})
