import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { setTimeout } from 'node:timers/promises'
import { signInClient, startPings } from './client.ts'
import type { Hotel, Row } from './harness.ts'

const length = 499_000
const repeated = (part: string) => part.repeat(Math.floor(length / part.length))

const texts = {
  'with links and colours': repeated(
    '<p>Check the <b>minibar</b>, the <a href="/news/show/1">list</a> and the <span style="color:#ff0000">windows</span>.</p>',
  ),
  'nested 100 deep': repeated(`${'<div>'.repeat(100)}x${'</div>'.repeat(100)}`),
}

/**
 * Makes all users members of one hotel. The benchmark doesn't need the search index to contain that, so its pending
 * updates are deleted.
 */
function addEverybodyToHotel(folder: string) {
  const db = new DatabaseSync(join(folder, 'hotel.sqlite'), { timeout: 5000 })
  db.exec(`BEGIN IMMEDIATE;
    INSERT OR IGNORE INTO memberships (quorlID, userID) SELECT 1, ID FROM users;
    DELETE FROM searchChanges;
    COMMIT`)
  db.close()
}

/**
 * Measures how long other requests wait while the server processes the longest possible texts, and notifies everybody
 * of a post.
 */
export async function longWork({ address, folder }: Pick<Hotel, 'address' | 'folder'>): Promise<Row[]> {
  const { timeRequest } = await signInClient(address, 'admin')
  const pings = startPings(address)
  const rows: Row[] = []
  for (const [description, text] of Object.entries(texts)) {
    const post = { public: 2, title: 'Chapter', quorlID: 1, publishTime: 'now', text }
    const task = { editOptions: { taskID: 0 }, stateOptions: {}, timeOptions: {}, recipients: { user: [1] } }
    const requests: [path: string, body: object][] = [
      ['news/create', post],
      ['news/comments/create', { subjectID: 1, contentType: 'text/html', text }],
      ['tasks2/edit', { ...task, basicData: { head: 'Chapter', quorlID: 1, text } }],
      ['news.json', { filter: '/mine' }],
    ]
    const delays: number[] = []
    for (const [path, body] of [...requests, ...requests]) {
      await pings.slowest()
      await timeRequest('POST', path, body)
      delays.push(await pings.slowest())
    }
    // Skip the first round, which is for warming up.
    const measured = Math.max(...delays.slice(requests.length))
    rows.push({ what: `Delay by a 500 kB text ${description}`, measured, limit: 50, unit: 'ms' })
  }

  addEverybodyToHotel(folder)
  const delays: number[] = []
  for (let round = 0; round < 6; round++) {
    await pings.slowest()
    await timeRequest('POST', 'news/create', { public: 2, title: `News ${round}`, quorlID: 1, text: '<p>For all</p>' })
    // Wait for the notifications, which are sent after the response.
    await setTimeout(500)
    delays.push(await pings.slowest())
  }
  const measured = Math.max(...delays.slice(1))
  rows.push({ what: 'Delay by a post to 5,000 users', measured, limit: 50, unit: 'ms' })
  await pings.stop()
  return rows
}
