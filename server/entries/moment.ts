import type { Texts } from '../core/texts.ts'
import type { Moment } from './entry.ts'

/** "Mon, 4 January, 10:00", in the hotel's time. */
export const momentText = ({ locale }: Texts, { time, isAllDay }: Moment, timezone: string): string =>
  new Intl.DateTimeFormat(locale, {
    weekday: 'short',
    day: 'numeric',
    month: 'long',
    ...(!isAllDay && { hour: '2-digit', minute: '2-digit' }),
    timeZone: isAllDay ? 'UTC' : timezone,
  }).format(time * 1000)
