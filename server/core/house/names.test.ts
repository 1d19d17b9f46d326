import { expect, test } from 'vitest'
import { openHotel } from '../../testing/fixture.ts'
import { textsOf } from '../texts.ts'
import { namesOf } from './names.ts'

test('paper tells the time by the clocks of its reader, and says so where those of the hotel show another', async () => {
  const { db } = (await openHotel()).app
  db.run("UPDATE quorls SET timezone = iif(ID = 1, 'Europe/Berlin', 'Europe/London')")
  const { time } = namesOf(db, {}, textsOf(''), 'Europe/Berlin')
  const nine = Date.UTC(2027, 0, 4, 9) / 1000
  expect([1, 2].map(quorlID => time(nine, quorlID))).toEqual(['4 Jan 2027, 10:00', '4 Jan 2027, 10:00 CET'])
})
