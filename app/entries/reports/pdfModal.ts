import { lang } from '@/i18n/lang.ts'
import type { ReportRequest } from './report.ts'
import { reportModal } from './reportModal.ts'
import type { Print } from './reportOffer.ts'

/** The content to print, and the request that creates the PDF. */
interface PrintJob extends Print {
  path: string
  body?: object
  /** Settings to schedule this PDF as a report. Missing if the user may not do that. */
  report?: ReportRequest
}

/** Asks for the print options in a dialog, then downloads the PDF. */
export const pdfModal = {
  open: ({ path, body, report, ...print }: PrintJob) =>
    reportModal.open({
      headline: lang.t('PDF Options', 'pdf'),
      formats: ['pdf'],
      print,
      chosen: {},
      fields: () => [],
      request: () => ({ path, body }),
      schedule: report && (() => report),
    }),
}
