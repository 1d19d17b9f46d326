import { expect, test } from 'vitest'
import { openHotel } from '../../testing/fixture.ts'
import { textsOf } from '../texts.ts'
import { createFormatter } from './formatter.ts'

test("documents show times in the reader's time zone, and name it if the hotel's clocks differ", async () => {
  const { db } = (await openHotel()).app
  db.run("UPDATE quorls SET timezone = iif(ID = 1, 'Europe/Berlin', 'Europe/London')")
  const { time } = createFormatter(db, {}, textsOf(''), 'Europe/Berlin')
  const nine = Date.UTC(2027, 0, 4, 9) / 1000
  expect([1, 2].map(quorlID => time(nine, quorlID))).toEqual(['4 Jan 2027, 10:00', '4 Jan 2027, 10:00 CET'])
})
