import { createHash } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import type { QuorlGlobalsRecord } from '../../api/org/directory.ts'
import type { Database } from '../core/data/database.ts'
import { processImage, pictureFolder } from '../core/pictures.ts'
import { dateOrderOf, type DateOrder } from '../core/time/parseTypedDate.ts'
import { toUnixTime } from '../core/time/localTime.ts'
import { createSharedCalendar } from '../tasks/calendar/calendars.ts'
import { dateFormatOf } from './dateFormat.ts'
import { sameName } from './hotelFile.ts'
import { isReferenced } from './isReferenced.ts'
import { parseDate, type OptionalSettings } from './optionalRows.ts'

export const defaultBrandColor = '0b6b62'

const maxLogoSize = { width: 960, height: 240 }

/**
 * Resizes and stores the hotel's logo, whose path is relative to the hotel file. Returns its URL, or undefined if the
 * picture can't be read.
 */
export async function storeLogo(dataDir: string, file: string, name: string): Promise<string | undefined> {
  const png = await processImage(resolve(dirname(file), name), picture =>
    picture
      .autoOrient()
      .resize({ ...maxLogoSize, fit: 'inside', withoutEnlargement: true })
      .png()
      .toBuffer(),
  ).catch(() => undefined)
  if (!png) return undefined
  const address = `${pictureFolder}/quorls/${createHash('sha256').update(png).digest('hex').slice(0, 16)}.png`
  await mkdir(join(dataDir, dirname(address)), { recursive: true })
  await writeFile(join(dataDir, address), png)
  return address
}

/** Applies the optional settings of a hotel file: colour, logo, date format, calendars, and rules for phones. */
export function applyBranding(db: Database, quorlID: number, settings: OptionalSettings) {
  const { color = defaultBrandColor, logo = null, dates, lock, policy, calendars = '' } = settings
  const { globals, language, timezone } = db.get<Record<'globals' | 'language' | 'timezone', string>>(
    'SELECT globals, language, timezone FROM quorls WHERE ID = ?',
    quorlID,
  )!
  const order = dates && dates !== 'usual' ? (dates as DateOrder) : dateOrderOf(language, timezone)
  const updatedGlobals: Partial<QuorlGlobalsRecord> = {
    ...JSON.parse(globals),
    dateformat: dateFormatOf(order),
    mobilePinExpiration: lock && Number(lock),
  }
  const privacyDay = policy === undefined ? undefined : parseDate(policy, order)
  db.update('quorls', quorlID, {
    mainColor: color,
    logo,
    globals: JSON.stringify(updatedGlobals),
    privacyTime: privacyDay === undefined ? 0 : toUnixTime({ day: privacyDay, seconds: 0 }, timezone),
  })
  const calendarNames = calendars.split(',').map(name => name.trim())
  updateCalendars(db, quorlID, calendarNames.filter(Boolean), color)
}

const calendarColors = ['#1f5fa8', '#8a4b08', '#4b3f8f', '#8f2d56', '#5a6675']

/** Adds and removes the hotel's calendars, except for the first one. Calendars with appointments stay. */
function updateCalendars(db: Database, quorlID: number, names: string[], color: string) {
  const [firstCalendar, ...otherCalendars] = db.all<{ ID: number; name: string }>(
    'SELECT ID, name FROM calendars WHERE quorlID = ? AND userID IS NULL ORDER BY ID',
    quorlID,
  )
  if (firstCalendar) db.update('calendars', firstCalendar.ID, { color: `#${color}` })
  const namesInFile = new Map(names.map(name => [sameName(name), name]))
  for (const { ID, name } of otherCalendars) {
    if (!namesInFile.has(sameName(name)) && !isReferenced(db, 'calendars', ID, ['calendarMembers'])) {
      db.run('DELETE FROM calendars WHERE ID = ?', ID)
    }
  }
  const usedNames = new Set([firstCalendar, ...otherCalendars].map(calendar => sameName(calendar?.name ?? '')))
  for (const [key, name] of namesInFile) {
    if (usedNames.has(key)) continue
    createSharedCalendar(db, { quorlID, name, color: calendarColors[usedNames.size % calendarColors.length]! })
    usedNames.add(key)
  }
}
