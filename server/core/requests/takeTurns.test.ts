import { expect, test } from 'vitest'
import { openHotel } from '../../testing/fixture.ts'
import { nextTurn } from '../aside/nextTurn.ts'

test('whoever sends many requests at once keeps nobody else waiting', async () => {
  const { enter, get } = await openHotel()
  const [ann, ben] = [enter(1), enter(2)]
  const answered: string[] = []
  const ask = async (name: string, headers: typeof ann) => {
    expect((await get('/analytics/areas.json', headers)).statusCode).toBe(200)
    answered.push(name)
  }
  await Promise.all([...Array.from({ length: 30 }, () => ask('ann', ann)), ask('ben', ben)])
  expect(answered.indexOf('ben')).toBeLessThan(15)
})

test('of all long work, one piece is done in each round', async () => {
  let round = 0
  let next = setImmediate(function count() {
    round++
    next = setImmediate(count)
  })
  const rounds: number[] = []
  const work = async () => {
    for (let piece = 0; piece < 3; piece++) {
      await nextTurn()
      rounds.push(round)
    }
  }
  await Promise.all(Array.from({ length: 5 }, work))
  clearImmediate(next)
  expect(new Set(rounds).size).toBe(15)
})
