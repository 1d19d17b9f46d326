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
  const [readerTimezone, entryTimezone] = [homequorlID, quorlID].map(ID => timezoneOfQuorl(db, ID)) as [string, string]
  const isOther = localTime(time, readerTimezone).seconds !== localTime(time, entryTimezone).seconds
  return formatOf(locale, {
    weekday: 'short',
    day: 'numeric',
    month: 'long',
    ...(!isAllDay && { hour: '2-digit', minute: '2-digit', ...(isOther && { timeZoneName: 'short' }) }),
    timeZone: isAllDay ? 'UTC' : readerTimezone,
  }).format(time * 1000)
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
