import { setTimeout } from 'node:timers/promises'
import { asking } from './asking.ts'
import type { Hotel, Row } from './harness.ts'
import { recordVisit } from './visit.ts'

const people = 200
/** Each does something so often, in milliseconds. */
const step = 2000
const rounds = 10

/** A morning in the large group: all look through their lists, open entries, and write a line now and then. */
export async function atWork(hotel: Hotel): Promise<Row[]> {
  const visits = await Promise.all(
    ['admin', 'reception', 'technician', 'housekeeping'].map(async name => ({
      ask: (await asking(hotel.address, name)).ask,
      requests: await recordVisit(hotel, name),
    })),
  )
  const times: number[] = []
  async function work(person: number) {
    const { ask, requests } = visits[person % visits.length]!
    await setTimeout((person / people) * step)
    for (let round = 0; round < rounds; round++) {
      const pause = setTimeout(step)
      const { method, path, body } = requests[(person * 7 + round) % requests.length]!
      times.push(await ask(method, path, body))
      if ((person + round) % 10 === 0) {
        const text = `<p>Done, ${person} of ${round}.</p>`
        times.push(await ask('POST', 'news/comments/create', { subjectID: 1, text, contentType: 'text/html' }))
      }
      await pause
    }
  }
  await Promise.all(Array.from({ length: people }, (_, person) => work(person)))
  const measured = times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.99)]!
  return [{ what: 'The slowest of 100 answers, 200 people at work', measured, wanted: 20, unit: 'ms' }]
}
