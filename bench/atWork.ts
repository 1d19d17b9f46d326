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
    ['admin', 'reception', 'technician', 'housekeeping'].map(async name => {
      const { timeRequest } = await signInClient(hotel.address, name)
      return { timeRequest, requests: await recordVisit(hotel, name) }
    }),
  )
  const times: number[] = []
  async function simulateUser(userIndex: number) {
    const { timeRequest, requests } = visits[userIndex % visits.length]!
    // The users don't all begin at the same time.
    await setTimeout((userIndex / userCount) * stepMs)
    for (let round = 0; round < rounds; round++) {
      const endOfStep = setTimeout(stepMs)
      const { method, path, body } = requests[(userIndex * 7 + round) % requests.length]!
      times.push(await timeRequest(method, path, body))
      const writesComment = (userIndex + round) % 10 === 0
      if (writesComment) {
        const text = `<p>Done, ${userIndex} of ${round}.</p>`
        times.push(await timeRequest('POST', 'news/comments/create', { subjectID: 1, text, contentType: 'text/html' }))
      }
      await endOfStep
    }
  }
  await Promise.all(Array.from({ length: userCount }, (_, userIndex) => simulateUser(userIndex)))
  const measured = times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.99)]!
  return [{ what: '99th percentile of responses, 200 active users', measured, limit: 20, unit: 'ms' }]
}
