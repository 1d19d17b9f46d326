import type { Id } from '../common.ts'
import type { PdfOptions, PdfRequest } from '../entries/pdf.ts'
import type { SearchRequest } from './search.ts'
import type { TaskListRequest } from './tasks.ts'

/** What a PDF dialog sends of its choices. */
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
  /** The list's request body, or that of its search. */
  filters?: TaskListRequest | (SearchRequest & { q: string })
  hasChecklist?: boolean
  sections?: Record<string, string>
}
