import type { Session } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import type { Texts } from '../../core/texts.ts'
import { localTime } from '../../core/time/localTime.ts'
import type { Entry } from '../entry.ts'

/**
 * Formats the time of an entry, such as "Mon 4 January at 10:00", in the reader's time zone. The time zone is named if
 * the entry's hotel has another one.
 */
export function timeText(
  db: Database,
  { locale }: Texts,
  { when, quorlID }: Pick<Entry, 'when' | 'quorlID'>,
  { homequorlID }: Pick<Session, 'homequorlID'>,
): string {
  if (!when) return ''
  const { time, isAllDay } = when
  const dateOptions = { weekday: 'short', day: 'numeric', month: 'long' } as const
  // An all-day date is the same in every time zone.
  if (isAllDay) return formatOf(locale, { ...dateOptions, timeZone: 'UTC' }).format(time * 1000)

  const readerTimezone = timezoneOfQuorl(db, homequorlID)
  const entryTimezone = timezoneOfQuorl(db, quorlID)
  const hasSameTime = localTime(time, readerTimezone).seconds === localTime(time, entryTimezone).seconds
  const format = formatOf(locale, {
    ...dateOptions,
    hour: '2-digit',
    minute: '2-digit',
    timeZoneName: hasSameTime ? undefined : 'short',
    timeZone: readerTimezone,
  })
  return format.format(time * 1000)
}

const formats = new Map<string, Intl.DateTimeFormat>()

/** Caches the formats: creating one takes long, and a notification list needs hundreds. */
function formatOf(locale: string, options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  const key = JSON.stringify([locale, options])
  const format = formats.get(key) ?? new Intl.DateTimeFormat(locale, options)
  formats.set(key, format)
  return format
}

/** Returns where and when to go, such as "Lobby, Mon 4 January at 10:00". */
export const placeAndTime = ({ where }: Pick<Entry, 'where'>, time: string): string =>
  [where?.(), time].filter(Boolean).join(', ')
