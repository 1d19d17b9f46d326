import { lang } from '@/i18n/lang.ts'
import type { ReportRequest } from './report.ts'
import { reportModal } from './reportModal.ts'
import type { Print } from './reportOffer.ts'

/** What is to be printed, who makes the file, and what it is told besides the options. */
interface PrintJob extends Print {
  path: string
  body?: object
  /** How it comes by itself, for those who may have that. */
  report?: ReportRequest
}

/** Asks how something is printed, and saves it as a PDF. */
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
