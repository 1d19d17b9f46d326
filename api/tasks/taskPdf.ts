import type { Id } from '../common.ts'
import type { PdfOptions, PdfRequest } from '../entries/pdf.ts'
import type { SearchRequest } from './search.ts'
import type { TaskListRequest } from './tasks.ts'

/** Options from the PDF dialog. */
export interface TaskPdfOptions extends PdfOptions {
  type?: string
  tableCol?: boolean
  description?: boolean
  checklist?: boolean
  checklistDetails?: boolean
  table?: Partial<Record<'priority' | 'deadline' | 'type' | 'title' | 'location' | 'attachements', boolean>>
}

/** POST tasks2/showPDFVersion and tasks2/showListPDFVersion */
export interface TaskPdfRequest extends PdfRequest {
  taskID?: Id
  dayID?: Id
  pdfOption: TaskPdfOptions
  type?: string
  /** Request body of the list to print, or of the search in it. */
  filters?: TaskListRequest | (SearchRequest & { q: string })
  hasChecklist?: boolean
  sections?: Record<string, string>
}
