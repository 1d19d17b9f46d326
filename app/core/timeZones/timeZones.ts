import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import { quorls } from '../house/quorls.ts'
import { membership } from '../people/membership.ts'
import { user } from '../session/user.ts'

/** Half a year apart, so that one of them lies in summer time wherever there is one. */
const offsetOn = (day: string) => new Date(day).getTimezoneOffset()
const january = () => offsetOn('2017-01-01')
const july = () => offsetOn('2017-07-01')

/** By the offset in January, in minutes west of UTC: the name while it holds, and the one for the rest of the year. */
const names: Record<number, [name: string, otherwise?: string]> = {
  660: ['Samoa Standard Time'],
  600: ['Hawaii Standard Time', 'Hawaii Daylight Time'],
  570: ['Marquesas Time'],
  540: ['Alaska Standard Time', 'Alaska Daylight Time'],
  480: ['Pacific Standard Time', 'Pacific Daylight Time'],
  420: ['Mountain Standard Time', 'Mountain Daylight Time'],
  360: ['Central Standard Time', 'Central Daylight Time'],
  300: ['Eastern Standard Time', 'Eastern Daylight Time'],
  240: ['Atlantic Standard Time', 'Atlantic Daylight Time'],
  210: ['Newfoundland Standard Time', 'Newfoundland Daylight Time'],
  180: ['Brasília Time', 'Brasília Summer Time'],
  120: ['UTC-2:00'],
  60: ['Cape Verde Time'],
  0: ['Western European Time', 'Western European Summer Time'],
  [-60]: ['Central European Time', 'Central European Summer Time'],
  [-120]: ['Eastern European Time', 'Eastern European Summer Time'],
  [-180]: ['Further-Eastern European Time'],
  [-210]: ['Iran Standard Time', 'Iran Daylight Time'],
  [-240]: ['Gulf Standard Time'],
  [-270]: ['Afghanistan Time'],
  [-300]: ['Pakistan Standard Time'],
  [-330]: ['India Standard Time'],
  [-345]: ['Nepal Time'],
  [-360]: ['Bangladesh Standard Time'],
  [-390]: ['Myanmar Time'],
  [-420]: ['Western Indonesian Time'],
  [-480]: ['Australian Western Standard Time', 'Australian Western Daylight Time'],
  [-510]: ['Pyongyang Time'],
  [-525]: ['Australian Central Western Standard Time'],
  [-540]: ['Eastern Indonesian Time'],
  // Entries carry these names, so this one keeps its two although they stand the wrong way round.
  [-570]: ['Australian Central Daylight Time', 'Australian Central Standard Time'],
  [-660]: ['Australian Eastern Time'],
  [-720]: ['Kamchatka Time'],
  [-780]: ['New Zealand Daylight Time', 'New Zealand Standard Time'],
  [-825]: ['Chatham Island Daylight Time', 'Chatham Island Standard Time'],
  [-840]: ['West Samoa Time'],
}

/** Places that never change their clocks, where others of the same offset do. */
const withoutSummerTime: Record<number, string> = {
  0: 'Coordinated Universal Time (UTC)',
  [-480]: 'China Standard Time',
}

function utcName(offset: number): string {
  const minutes = Math.abs(offset)
  const rest = String(minutes % 60).padStart(2, '0')
  return `UTC${offset > 0 ? '-' : '+'}${Math.floor(minutes / 60)}:${rest}`
}

/** The name of the device's time zone on this date, in English. */
export function getLocalTimezone(
  date: Pick<Date, 'getTimezoneOffset'> = new Date(),
  summerOffset = july(),
  winterOffset = january(),
): string {
  const offset = date.getTimezoneOffset()
  const steady = summerOffset === winterOffset && withoutSummerTime[winterOffset]
  const [name, otherwise = name] = names[winterOffset] ?? [utcName(offset)]
  return steady || (offset === winterOffset ? name : otherwise)
}

/** The same to read. The names above are English; other languages have their own. */
export function timeZoneText(date = new Date()): string {
  if (lang.locale().startsWith('en') || lang.timeSpans()) return getLocalTimezone(date)
  const parts = new Intl.DateTimeFormat(lang.locale(), { timeZoneName: 'long' }).formatToParts(date)
  return parts.find(({ type }) => type === 'timeZoneName')?.value ?? getLocalTimezone(date)
}

const homequorl = () => quorls.get()?.[user.get()?.homequorlID ?? ''] ?? membership.getSortedQuorls()[0]

/** Where a device doesn't know its own, its clock shows UTC. */
export function deviceTimezone(): string {
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  return timeZone === 'Etc/Unknown' ? 'UTC' : timeZone
}

/** By which the server reads and writes the days and times of this person. */
export const hotelTimezone = () => homequorl()?.timezone ?? deviceTimezone()

/** Whether the clocks of the person's hotel, or of the one named, show another time than this device. */
export function inDifferentTimezone(quorlID?: Id): boolean {
  const zone = (quorls.get()?.[quorlID ?? ''] ?? homequorl())?.timezoneInfo
  return Boolean(zone) && (zone?.offset_winter !== january() || zone?.offset_summer !== july())
}
