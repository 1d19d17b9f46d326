import { ajax } from '@/core/requests/ajax.ts'
import type { Answer, Id } from '@api/common.ts'
import type { ReportDocuments } from '@api/entries/reports.ts'

interface DocumentsAnswer extends Answer {
  reportQueueList: ReportDocuments
  /** Whether there are older documents. */
  showMore?: boolean
}

interface DocumentsRequest {
  /** ID of a report schedule. By default, the documents of all reports are loaded. */
  reportSchedulerID?: Id
  /** "DD.MM.YYYY", or empty for an open end. */
  reportDateFrom?: string
  reportDateTo?: string
}

/** Loads the documents generated for analytics in the user's hotels, latest first. */
export const loadDocuments = (request: DocumentsRequest) =>
  ajax('report/reportQueueList').postc<DocumentsAnswer>({
    listType: 'analytics',
    outputAs: 'analytics',
    ...request,
  })
