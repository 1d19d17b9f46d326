import { getTimeText } from '@/core/time/dateTexts.ts'
import { dayToDate } from '@/core/time/dates.ts'
import { dateWords } from '@/core/time/dayTexts.ts'
import { deviceTimezone } from '@/core/timeZones/timeZones.ts'
import { lang } from '@/i18n/lang.ts'
import { periodText } from '@/ui/inputs/periodText.ts'
import { dayOf, parseDay } from '@api/time/days.ts'
import { localTime } from '@api/time/localTime.ts'
import type { ReportSchedule, ReportTime } from '@api/entries/reports.ts'
import { everyText, weeklyText } from '../repeats/everyText.ts'
import { dayInMonthText, weekdayInMonthText } from '../repeats/monthTexts.ts'

/** Returns how often a report is created, such as "Every week: Monday". */
export function intervalText({ isRepeat, repeatBasis, step = 1, ...time }: ReportTime): string {
  const { repeatDay = '', repeatDate, reportDateTime } = time
  if (isRepeat === 'N' || !repeatBasis) return lang.t('Only once', 'report')
  switch (repeatBasis) {
    case 'daily':
      return everyText('daily', step)
    case 'weekly': {
      // "1000100" means Monday and Friday.
      const weekdays = [1, 2, 3, 4, 5, 6, 7].filter(day => repeatDay[day - 1] === '1')
      return weeklyText(step, weekdays)
    }
    case 'monthly': {
      // The day of the month or, if there is a weekday, which of these weekdays in the month.
      const number = Number(repeatDate)
      const dayText = repeatDay ? weekdayInMonthText(number * 7, Number(repeatDay) % 7) : dayInMonthText(number)
      return lang.list([everyText('monthly', step), dayText])
    }
    case 'yearly': {
      // "0000-12-24 06:30:00" means 24 December.
      const [, month = 1, dayOfMonth = 1] = reportDateTime.split(/[- ]/).map(Number)
      // 2024 is a leap year, so it contains every date.
      return lang.labelled(everyText('annual', step), dateWords(dayOf({ year: 2024, month, dayOfMonth })))
    }
  }
}

/** Returns the time of day at which the report is created, in the hotel's format. */
export function clockText({ reportDateTime }: Pick<ReportTime, 'reportDateTime'>): string {
  const [hours = 0, minutes = 0] = (reportDateTime.split(' ')[1] ?? '').split(':').map(Number)
  return getTimeText(dayToDate(0, hours * 60 + minutes))
}

/** The abbreviation of a time zone, if its time differs from this device's. Otherwise an empty string. */
export function zoneText(time = 0, timeZone = ''): string {
  if (!timeZone) return ''
  const deviceTime = localTime(time, deviceTimezone())
  if (deviceTime.seconds === localTime(time, timeZone).seconds) return ''
  const parts = new Intl.DateTimeFormat(lang.locale(), { timeZone, timeZoneName: 'short' }).formatToParts(time * 1000)
  return parts.find(({ type }) => type === 'timeZoneName')?.value ?? timeZone
}

export const recipientsOf = ({ recipientEmails }: Pick<ReportSchedule, 'recipientEmails'>) =>
  recipientEmails.split(';').filter(Boolean)

type Output = Pick<ReportSchedule, 'outputAs'> & { recipients: string[]; article?: { name: string } | null }

function targetText({ outputAs, recipients: { length: count }, article }: Output): string {
  if (outputAs === 'article' && article) return lang.t('saved in “%title”', 'report', { '%title': article.name })
  if (outputAs === 'article') return lang.t('saved in an article', 'report')
  if (outputAs === 'analytics') return lang.t('saved in analytics', 'report')
  if (!count) return lang.t('by e-mail', 'report')
  return lang.tn('by e-mail to one address', 'by e-mail to %count addresses', count, 'report', { '%count': count })
}

/** Returns a short text that says where the reports are sent, such as "E-mail recipients: 2". */
export function outputText(schedule: Pick<ReportSchedule, 'outputAs' | 'recipientEmails' | 'article'>): string {
  const { outputAs, article } = schedule
  if (outputAs === 'email')
    return lang.t('E-mail recipients: %count', 'report', { '%count': recipientsOf(schedule).length })
  if (outputAs === 'analytics') return lang.t('Analytics', 'statistic')
  return article ? lang.labelled(lang.t('Article', 'report'), article) : lang.t('Article', 'report')
}

/** Returns a schedule as a sentence, such as "Every week: Monday at 06:30, by e-mail to 2 addresses". */
export function scheduleSentence(time: ReportTime, output: Output, nextTime?: number): string {
  const zone = nextTime ? zoneText(nextTime, time.timeZone) : ''
  return lang.t('%when at %time, %output', 'report', {
    '%when': datesText(time),
    '%time': [clockText(time), zone].filter(Boolean).join(' '),
    '%output': targetText(output),
  })
}

/** Returns the date of a report that is created once, otherwise how often it is created. */
function datesText(time: ReportTime): string {
  const day = parseDay(time.reportDateTime.split(' ')[0])
  const isOnce = time.isRepeat === 'N' && day !== undefined
  return isOnce ? lang.t('On %date', 'report', { '%date': dateWords(day) }) : intervalText(time)
}

const periodTexts: Record<string, () => string> = {
  today: () => lang.t('the same day', 'report'),
  thisWeek: () => lang.t('the same week', 'report'),
  thisMonth: () => lang.t('the same month', 'report'),
  thisQuarter: () => lang.t('the same quarter', 'report'),
  thisYear: () => lang.t('the same year', 'report'),
  lastDays_1: () => lang.t('the day before', 'report'),
  yesterday: () => lang.t('the day before', 'report'),
  lastWeek: () => lang.t('the week before', 'report'),
  lastMonth: () => lang.t('the month before', 'report'),
  lastQuarter: () => lang.t('the quarter before', 'report'),
  lastYear: () => lang.t('the year before', 'report'),
  overall: () => lang.t('everything up to then', 'report'),
  custom: () => lang.t('the chosen days', 'report'),
}

function coveredText(duration: string): string {
  // The number in "last7Days" or "lastDays_7".
  const count = Number(/^last(?:Days_)?(\d+)/.exec(duration)?.[1])
  if (count > 1) return lang.tn('the %count day before', 'the %count days before', count, 'report', { '%count': count })
  return periodTexts[duration]?.() ?? periodText(duration)
}

/** Returns which dates a scheduled report covers, such as "Period: the week before". */
export const coverText = (duration: string): string => lang.labelled(lang.t('Period', 'report'), coveredText(duration))
