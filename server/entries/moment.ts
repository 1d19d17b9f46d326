import type { Database } from '../core/data/database.ts'
import { timezoneOfQuorl } from '../core/house/people.ts'
import type { Texts } from '../core/texts.ts'
import type { Entry } from './entry.ts'

/** "Mon 4 January at 10:00", in the hotel's time. */
export function timeText(db: Database, { locale }: Texts, { when, quorlID }: Pick<Entry, 'when' | 'quorlID'>): string {
  if (!when) return ''
  const { time, isAllDay } = when
  return new Intl.DateTimeFormat(locale, {
    weekday: 'short',
    day: 'numeric',
    month: 'long',
    ...(!isAllDay && { hour: '2-digit', minute: '2-digit' }),
    timeZone: isAllDay ? 'UTC' : timezoneOfQuorl(db, quorlID),
  }).format(time * 1000)
}

/** "Lobby, Mon 4 January at 10:00": what people have to know who go there. */
export const placeAndTime = ({ where }: Entry, time: string): string => [where?.(), time].filter(Boolean).join(', ')
