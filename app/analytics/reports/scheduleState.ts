import { lang } from '@/i18n/lang.ts'
import type { Mark } from '@/ui/marks.ts'
import type { ReportSchedule } from '@api/reports.ts'

export function stateMark({ reportStatus, pauseReason, nextTime }: ReportSchedule): Mark {
  if (reportStatus === 'paused') return { text: lang.t('Paused', 'report'), tone: pauseReason ? 'late' : 'open' }
  // A single one that has been made.
  if (!nextTime) return { text: lang.t('Over', 'report'), tone: 'open' }
  return { text: lang.t('Active', 'report'), tone: 'done' }
}

export const recipientsOf = ({ recipientEmails }: ReportSchedule) => recipientEmails.split(';').filter(Boolean)
