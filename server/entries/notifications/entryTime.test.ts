import { expect, test } from 'vitest'
import { textsOf } from '../../core/texts.ts'
import { openHotel } from '../../testing/fixture.ts'
import { timeText } from './entryTime.ts'

test('times are in the time zone of the reader, which is named if the hotel has another one', async () => {
  const { db } = (await openHotel()).app
  db.run("UPDATE quorls SET timezone = iif(ID = 1, 'Europe/Berlin', 'Asia/Dubai')")
  const when = { time: Date.UTC(2027, 0, 4, 9) / 1000 }
  const texts = [1, 2].map(quorlID => timeText(db, textsOf(''), { when, quorlID }, { homequorlID: 1 }))
  expect(texts).toEqual(['Mon 4 January at 10:00', 'Mon 4 January at 10:00 CET'])
})
