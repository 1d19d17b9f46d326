import { setTimeout } from 'node:timers/promises'
import { signInClient } from './client.ts'
import type { Hotel, Row } from './harness.ts'
import { recordVisit } from './visit.ts'

const userCount = 200
/** Milliseconds between two actions of a user. */
const stepMs = 2000
const rounds = 10

/**
 * Simulates a morning in the large group of hotels: all users go through their lists, open entries, and sometimes write
 * a comment.
 */
export async function atWork(hotel: Hotel): Promise<Row[]> {
  const visits = await Promise.all(
    ['admin', 'reception', 'technician', 'housekeeping'].map(async name => ({
      ask: (await signInClient(hotel.address, name)).ask,
      requests: await recordVisit(hotel, name),
    })),
  )
  const times: number[] = []
  async function work(person: number) {
    const { ask, requests } = visits[person % visits.length]!
    await setTimeout((person / userCount) * stepMs)
    for (let round = 0; round < rounds; round++) {
      const pause = setTimeout(stepMs)
      const { method, path, body } = requests[(person * 7 + round) % requests.length]!
      times.push(await ask(method, path, body))
      if ((person + round) % 10 === 0) {
        const text = `<p>Done, ${person} of ${round}.</p>`
        times.push(await ask('POST', 'news/comments/create', { subjectID: 1, text, contentType: 'text/html' }))
      }
      await pause
    }
  }
  await Promise.all(Array.from({ length: userCount }, (_, person) => work(person)))
  const measured = times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.99)]!
  return [{ what: '99th percentile of responses, 200 active users', measured, limit: 20, unit: 'ms' }]
}
