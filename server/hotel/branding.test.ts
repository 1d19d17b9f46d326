import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { toUnixTime, dayOf } from '../core/time/localTime.ts'
import { createHotelWithFile } from './fixture.ts'

const rooms = ['Floor;Number;Kind', '1;101;Double']

test('colour, logo and date format follow the file, and are reset to their defaults without it', async () => {
  const { app, db, folder, start } = await createHotelWithFile()
  const globals = async () => (await app.inject('/quorl/current.json')).json().quorl
  await start(...rooms)
  const { color, dateformat } = await globals()
  await sharp({ create: { width: 2000, height: 500, channels: 3, background: '#fff' } }).toFile(
    join(folder, 'logo.jpg'),
  )
  const rows = ['Colour;#1F5FA8', 'Logo;logo.jpg', 'Lock phones after;10', 'Time zone;America/New_York']
  expect(await start(...rows, 'Privacy policy of;04/05/2027', ...rooms)).toBeUndefined()
  const shown = await globals()
  expect(shown).toMatchObject({ color: '1f5fa8', mobilePinExpiration: 10, dateformat: { name: 'MM/DD/YYYY' } })
  expect(await sharp((await app.inject(`/${shown.image}`)).rawPayload).metadata()).toMatchObject({ height: 240 })
  const day = dayOf({ year: 2027, month: 4, dayOfMonth: 5 })
  const privacyTime = toUnixTime({ day, seconds: 0 }, 'America/New_York')
  expect(db.get('SELECT privacyTime FROM quorls')).toEqual({ privacyTime })

  await start('Time zone;Europe/Paris', 'Dates;2026-12-25', ...rooms)
  expect((await globals()).dateformat.name).toBe('YYYY-MM-DD')
  // The file contains the example of a date format, which a spreadsheet program has converted to a date.
  await start('Dates;46381', ...rooms)
  const { image, mobilePinExpiration, ...usual } = await globals()
  expect(usual).toMatchObject({ color, dateformat })
  expect([image, mobilePinExpiration]).toEqual([undefined, undefined])
})

test('calendars are added and removed with the file, except those with appointments', async () => {
  const { db, start } = await createHotelWithFile()
  const calendars = () => db.all<{ name: string }>('SELECT name FROM calendars ORDER BY ID').map(({ name }) => name)
  await start('Hotel;Anna', 'Calendars;Weddings, Staff , anna', ...rooms)
  expect(calendars()).toEqual(['Anna', 'Weddings', 'Staff'])
  db.run(
    `INSERT INTO appointmentVersions (taskID, calendarID, createrID, createTime, title, text, isPublic, isAllDay,
       startSeconds, endSeconds, laterDays, options)
     SELECT 1, ID, 1, 1, '', '', 1, 1, 0, 0, 0, '{}' FROM calendars WHERE name = 'Staff'`,
  )
  await start('Hotel;Anna', 'Calendars;Conferences', ...rooms)
  expect(calendars()).toEqual(['Anna', 'Staff', 'Conferences'])
})

test('invalid settings are reported, and the hotel stays as it was', async () => {
  const { folder, start } = await createHotelWithFile()
  const wrong = ['Colour;blue', 'Dates;soon', 'Lock phones after;never', 'Privacy policy of;soon']
  expect(await start(...wrong, ...rooms)).toEqual([
    'Row 1: "blue" is no colour such as #0b6b62',
    'Row 2: "soon" is none of 25.12.2026, 12/25/2026, 2026-12-25',
    'Row 3: "never" is no number of minutes',
    'Row 4: "soon" is no date such as 2026-12-25',
  ])
  writeFileSync(join(folder, 'logo.png'), 'no picture')
  expect(await start('Logo;logo.png', ...rooms)).toEqual(['Beside the file there is no picture "logo.png"'])
})
