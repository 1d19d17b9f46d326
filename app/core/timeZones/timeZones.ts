import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import { quorls } from '../org/quorls.ts'
import { membership } from '../people/membership.ts'
import { user } from '../session/user.ts'

/** The two dates are half a year apart, so one of them has summer time if the time zone has it at all. */
const offsetOn = (day: string) => new Date(day).getTimezoneOffset()
const january = () => offsetOn('2017-01-01')
const july = () => offsetOn('2017-07-01')

/**
 * Names of time zones by their offset in January, in minutes west of UTC: the name in January, and the one for the rest
 * of the year if it differs.
 */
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
  // These two names are swapped. Keep them, since stored entries contain them.
  [-570]: ['Australian Central Daylight Time', 'Australian Central Standard Time'],
  [-660]: ['Australian Eastern Time'],
  [-720]: ['Kamchatka Time'],
  [-780]: ['New Zealand Daylight Time', 'New Zealand Standard Time'],
  [-825]: ['Chatham Island Daylight Time', 'Chatham Island Standard Time'],
  [-840]: ['West Samoa Time'],
}

/** Names of time zones without daylight saving time, by an offset that they share with time zones that have it. */
const withoutSummerTime: Record<number, string> = {
  0: 'Coordinated Universal Time (UTC)',
  [-480]: 'China Standard Time',
}

function utcName(offset: number): string {
  const minutes = Math.abs(offset)
  const rest = String(minutes % 60).padStart(2, '0')
  return `UTC${offset > 0 ? '-' : '+'}${Math.floor(minutes / 60)}:${rest}`
}

/** Returns the English name of the device's time zone on this date. */
export function getLocalTimezone(
  date: Pick<Date, 'getTimezoneOffset'> = new Date(),
  julyOffset = july(),
  januaryOffset = january(),
): string {
  const hasSummerTime = julyOffset !== januaryOffset
  const fixedName = withoutSummerTime[januaryOffset]
  if (!hasSummerTime && fixedName) return fixedName
  const offset = date.getTimezoneOffset()
  const [januaryName, otherName = januaryName] = names[januaryOffset] ?? [utcName(offset)]
  return offset === januaryOffset ? januaryName : otherName
}

/**
 * Returns the name of the device's time zone in the language of the app. `getLocalTimezone()` returns it in English.
 */
export function timeZoneText(date = new Date()): string {
  if (lang.locale().startsWith('en') || lang.timeSpans()) return getLocalTimezone(date)
  const parts = new Intl.DateTimeFormat(lang.locale(), { timeZoneName: 'long' }).formatToParts(date)
  return parts.find(({ type }) => type === 'timeZoneName')?.value ?? getLocalTimezone(date)
}

const homequorl = () => quorls.get()?.[user.get()?.homequorlID ?? ''] ?? membership.getSortedQuorls()[0]

/** Returns the time zone of the device. If the device doesn't know it, its clock shows UTC. */
export function deviceTimezone(): string {
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  return timeZone === 'Etc/Unknown' ? 'UTC' : timeZone
}

/** The time zone in which the server reads and writes dates and times for this user. */
export const hotelTimezone = () => homequorl()?.timezone ?? deviceTimezone()

/** Whether the time zone of a hotel differs from that of this device. The default is the user's home hotel. */
export function inDifferentTimezone(quorlID?: Id): boolean {
  const zone = (quorls.get()?.[quorlID ?? ''] ?? homequorl())?.timezoneInfo
  return Boolean(zone) && (zone?.offset_winter !== january() || zone?.offset_summer !== july())
}
