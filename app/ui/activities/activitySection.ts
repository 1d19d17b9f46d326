import { getDateText, getToday } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'

/** The day under which something stands in a stream. */
export function activitySection({ timestamp }: { timestamp: number }): string {
  const today = getToday()
  const time = timestamp * 1000
  if (time >= today.getTime()) return lang.t('Today', 'home')
  if (time >= today.setDate(today.getDate() - 1)) return lang.t('Yesterday', 'home')
  return getDateText(timestamp)
}
