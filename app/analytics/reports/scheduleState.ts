import { lang } from '@/i18n/lang.ts'
import type { Mark } from '@/ui/marks.ts'
import type { ReportSchedule } from '@api/entries/reports.ts'

/** One that has been made has nothing to wait with. */
export const isOver = ({ reportStatus, nextTime }: ReportSchedule) => reportStatus === 'active' && !nextTime

export function stateMark(schedule: ReportSchedule): Mark {
  const { reportStatus, pauseReason } = schedule
  if (reportStatus === 'paused') return { text: lang.t('Paused', 'report'), tone: pauseReason ? 'late' : 'open' }
  if (isOver(schedule)) return { text: lang.t('Ended', 'report'), tone: 'open' }
  return { text: lang.t('Active', 'report'), tone: 'done' }
}
