import { lang } from '@/i18n/lang.ts'
import type { Badge } from '@/ui/badges.ts'
import type { ReportSchedule } from '@api/entries/reports.ts'

/** Whether a report has run for the last time. It is still active then, but has no next run. */
export const hasEnded = ({ reportStatus, nextTime }: ReportSchedule) => reportStatus === 'active' && !nextTime

export function statusBadge(schedule: ReportSchedule): Badge {
  const { reportStatus, pauseReason } = schedule
  if (reportStatus === 'paused') return { text: lang.t('Paused', 'report'), tone: pauseReason ? 'late' : 'open' }
  if (hasEnded(schedule)) return { text: lang.t('Ended', 'report'), tone: 'open' }
  return { text: lang.t('Active', 'report'), tone: 'done' }
}
