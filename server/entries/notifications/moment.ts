import type { Session } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/house/people.ts'
import type { Texts } from '../../core/texts.ts'
import { localTime } from '../../core/time/localTime.ts'
import type { Entry } from '../entry.ts'

/** "Mon 4 January at 10:00", in the reader's time, as the app shows it: with its name where the entry's hotel has another. */
export function timeText(
  db: Database,
  { locale }: Texts,
  { when, quorlID }: Pick<Entry, 'when' | 'quorlID'>,
  { homequorlID }: Pick<Session, 'homequorlID'>,
): string {
  if (!when) return ''
  const { time, isAllDay } = when
  const [own, there] = [homequorlID, quorlID].map(ID => timezoneOfQuorl(db, ID)) as [string, string]
  const isOther = localTime(time, own).seconds !== localTime(time, there).seconds
  return formatOf(locale, {
    weekday: 'short',
    day: 'numeric',
    month: 'long',
    ...(!isAllDay && { hour: '2-digit', minute: '2-digit', ...(isOther && { timeZoneName: 'short' }) }),
    timeZone: isAllDay ? 'UTC' : own,
  }).format(time * 1000)
}

const formats = new Map<string, Intl.DateTimeFormat>()

/** Making one takes long, and a bell tells a hundred times. */
function formatOf(locale: string, options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  const key = JSON.stringify([locale, options])
  const format = formats.get(key) ?? new Intl.DateTimeFormat(locale, options)
  formats.set(key, format)
  return format
}

/** "Lobby, Mon 4 January at 10:00": what people have to know who go there. */
export const placeAndTime = ({ where }: Pick<Entry, 'where'>, time: string): string =>
  [where?.(), time].filter(Boolean).join(', ')
