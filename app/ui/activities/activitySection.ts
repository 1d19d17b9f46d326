import { dateToDay } from '@/core/time/dates.ts'
import { getDateText } from '@/core/time/dateTexts.ts'
import { today } from '@/core/timeZones/today.ts'
import { lang } from '@/i18n/lang.ts'

/** Returns the heading under which an activity is listed, such as "Yesterday". */
export function activitySection({ timestamp }: { timestamp: number }): string {
  const day = dateToDay(new Date(timestamp * 1000))
  if (day >= today()) return lang.t('Today', 'home')
  if (day === today() - 1) return lang.t('Yesterday', 'home')
  return getDateText(timestamp)
}
