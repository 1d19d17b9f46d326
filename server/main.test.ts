import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync, readFileSync } from 'node:fs'
import { connect, createServer, type AddressInfo } from 'node:net'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { text } from 'node:stream/consumers'
import { fileURLToPath } from 'node:url'
import { expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from './testing/fixture.ts'

function run(environment: Record<string, string>, [script, ...values]: [string, ...string[]] = ['main.ts']) {
  const child = spawn(process.execPath, [fileURLToPath(new URL(script, import.meta.url)), ...values], {
    env: { PATH: process.env.PATH, ...environment },
  })
  onTestFinished(() => void child.kill('SIGKILL'))
  return child
}

/** Starts a real server. Its output contains the address and the password. */
async function start(environment: Record<string, string>) {
  const child = run({ PORT: '0', ...environment })
  let output = ''
  for await (const chunk of child.stdout.iterator({ destroyOnReturn: false })) {
    output += chunk
    if (/^Password .*\n/m.test(output)) break
  }
  const address = /^http:\/\/127\.0\.0\.1:\d+\/$/m.exec(output)![0]
  const ask = async (path: string, body?: object, headers: Record<string, string> = {}) => {
    const method = body ? 'POST' : 'GET'
    const type = { 'content-type': 'application/json' }
    const content =
      body instanceof FormData ? { headers, body } : { headers: { ...type, ...headers }, body: JSON.stringify(body) }
    return (await fetch(address + path, { method, ...content })).json()
  }
  const stop = async (signal: 'SIGTERM' | 'SIGKILL') => {
    child.kill(signal)
    return (await once(child, 'exit'))[0]
  }
  return {
    address,
    password: /^Password +(\S+)$/m.exec(output)?.[1],
    ask,
    signIn: (username: string, password = '') => ask('user/json-login', { username, password }),
    stop,
  }
}

/** Returns the title, the comment and the content of the file of each post. */
function readPosts(folder: string, titles: string[]) {
  const db = new DatabaseSync(join(folder, 'hotel.sqlite'))
  const found = db
    .prepare(
      `SELECT posts.title, file, comments.text
       FROM posts
         JOIN attachmentPools AS pools ON pools.kind = 'news' AND pools.entryID = posts.ID
         JOIN attachments ON poolID = pools.ID
         JOIN commentThreads AS threads ON threads.kind = 'news' AND threads.entryID = posts.ID
         JOIN comments ON threadID = threads.ID
       WHERE posts.title IN (SELECT value FROM json_each(?)) ORDER BY posts.title`,
    )
    .all(JSON.stringify(titles))
  db.close()
  return found.map(({ title, file, text }) => [title, text, readFileSync(join(folder, 'files', String(file)), 'utf8')])
}

// Starting a real server takes a while.
const slowTest = { timeout: 600_000 }

test('confirmed changes survive a killed server, and are in a backup', slowTest, async () => {
  const DATA_DIR = temporaryFolder()
  const first = await start({ DATA_DIR })
  expect(first.password).toMatch(/^[a-z]+-[a-z]+-[a-z]+-\d{4}$/)
  const { sessionID, xsrf_token } = await first.signIn('admin', first.password)
  const headers = { 'X-Si': sessionID, 'X-XSRF-TOKEN': xsrf_token }
  const change = { userID: 3, role: 'night', externalOptions: null }
  expect(await first.ask('admin/changeRole', change, headers)).toEqual({ success: true })

  const countPeople = async ({ ask }: typeof first) =>
    Object.keys((await ask('user.json', undefined, headers)).users).length
  const people = await countPeople(first)
  // Meanwhile, other clients write, and retry each request without a response.
  let server = Promise.resolve(first)
  async function send(path: string, body: object) {
    const attempt = async () => (await server).ask(path, body, headers)
    return attempt().catch(attempt)
  }
  const written: string[] = []
  async function write(title: string) {
    const { ticket } = await send('news/attachement/getTicket', {})
    const form = new FormData()
    form.append('file', new Blob([title]), 'menu.txt')
    form.append('ticket', ticket)
    await send('news/attachement/add', form)
    const { news } = await send('news/create', { public: 2, title, text: '', quorlID: 1, ticket })
    const comment = { subjectID: news.ID, quorlID: 1, contentType: 'text/html', text: title }
    expect(await send('news/comments/create', comment)).toMatchObject({ success: true })
    written.push(title)
  }
  const writers = Array.from({ length: 4 }, async (_, writer) => {
    for (let post = 0; post < 5; post++) await write(`${writer}.${post}`)
  })
  await vi.waitFor(() => expect(written.length).toBeGreaterThan(2), { timeout: 20_000, interval: 5 })
  const copy = join(temporaryFolder(), 'copy')
  const copied = once(run({ DATA_DIR }, ['../scripts/backup.ts', copy]), 'exit')
  server = first.stop('SIGKILL').then(() => start({ DATA_DIR }))
  const second = await server
  await Promise.all(writers)
  expect(second.password).toBeUndefined()
  const { users } = await second.ask('user.json', undefined, headers)
  expect(users[3]).toMatchObject({ name: 'Maya Lindholm', role: 'night' })
  // After a restart, the demo data isn't added a second time.
  expect(await countPeople(second)).toBe(people)

  // The server can be stopped even while it receives a request whose body never ends.
  const { port } = new URL(second.address)
  const endless = connect(Number(port), '127.0.0.1')
  endless.on('error', () => {})
  const head = ['POST /user/json-login HTTP/1.1', 'Host: x', 'Content-Type: application/json', 'Content-Length: 9']
  endless.write([...head, 'Expect: 100-continue', '', '{'].join('\r\n'))
  await once(endless, 'data')
  expect(await second.stop('SIGTERM')).toBe(0)

  const stored = readPosts(DATA_DIR, written)
  // Requests without a response were repeated, so their posts may exist twice.
  expect(new Set(stored.map(String))).toEqual(new Set(written.map(title => String([title, title, title]))))
  expect((await copied)[0]).toBe(0)
  const saved = readPosts(copy, written)
  expect(saved.length).toBeGreaterThan(2)
  expect(stored).toEqual(expect.arrayContaining(saved))
})

test('a server that cannot start leaves the data alone, and prints the reason in one line', slowTest, async () => {
  const other = createServer().listen(0, '127.0.0.1')
  onTestFinished(() => void other.close())
  await once(other, 'listening')
  const { port } = other.address() as AddressInfo
  const DATA_DIR = temporaryFolder()
  const late = run({ DATA_DIR, PORT: String(port) })
  expect(await text(late.stderr)).toBe(`Port ${port} is taken. Choose another one, such as PORT=${port + 1}.\n`)
  expect(readdirSync(DATA_DIR)).toEqual([])

  const first = await start({ DATA_DIR })
  const second = run({ DATA_DIR, PORT: '0' })
  expect(await text(second.stderr)).toBe(`Another server is at work with the data in ${DATA_DIR}.\n`)
  await first.stop('SIGKILL')
  await (await start({ DATA_DIR })).stop('SIGTERM')
})
