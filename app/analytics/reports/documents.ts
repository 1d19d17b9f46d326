import { ajax } from '@/core/requests/ajax.ts'
import type { Answer, Id } from '@api/common.ts'
import type { ReportDocuments } from '@api/entries/reports.ts'

interface DocumentsAnswer extends Answer {
  reportQueueList: ReportDocuments
  /** There are older ones. */
  showMore?: boolean
}

interface Asked {
  /** Of all without it. */
  reportSchedulerID?: Id
  /** "DD.MM.YYYY", as all days here; empty for an open end. */
  reportDateFrom?: string
  reportDateTo?: string
}

/** What was made for analytics in the hotels in which she works, the latest first. */
export const readDocuments = (asked: Asked) =>
  ajax('report/reportQueueList').postc<DocumentsAnswer>({
    listType: 'analytics',
    outputAs: 'analytics',
    ...asked,
  })
