import { report } from '@/entries/reports/report.ts'
import { reportApi } from '@/entries/reports/reportApi.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { ReportSchedule } from '@api/entries/reports.ts'

type Schedule = Pick<ReportSchedule, 'ID' | 'reportStatus'>

/** Actions on a scheduled report. Each returns true if the report may have changed. */
export const scheduleActions = {
  async edit({ ID }: Schedule): Promise<boolean> {
    // Reload the report even if the user cancelled: saving may have failed because it was changed elsewhere.
    await report.open({ reportID: ID }).result.catch(() => undefined)
    return true
  },
  async togglePause({ ID, reportStatus }: Schedule): Promise<boolean> {
    await reportApi.pauseReport(ID, reportStatus === 'active' ? 'paused' : 'active')
    return true
  },
  async remove({ ID }: Schedule): Promise<boolean> {
    const isSure = await confirmModal.askToDelete({
      headline: lang.t('Delete schedule report', 'report'),
      text: [
        lang.t('Really want to delete this schedule report?', 'report'),
        lang.t('Its documents will be deleted, too.', 'report'),
      ].join(' '),
    })
    if (isSure) await reportApi.deleteReport(ID)
    return isSure
  },
}
