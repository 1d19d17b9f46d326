import type { Answer } from '../common.ts'

/** How to print an entry or a list. All other fields are parts of it, to be printed or not. */
export interface PdfOptions {
  format?: 'portrait' | 'landscape'
  picturesPerRow?: number
  fontSize?: { name: string; point: number }
  [part: string]: unknown
}

/** By position (left, center, right), or as a list in that order. */
export type PdfEdge = Record<string, unknown> | unknown[]

/** Layout fields in every request for a PDF. The response is the file. */
export interface PdfRequest {
  pdfOption: PdfOptions
  /** Texts at the top and bottom of each page. */
  header?: PdfEdge
  footer?: PdfEdge
}

/** POST pdf/getDefaultPDFSettings: default print settings of a quorl. */
export interface PdfSettings extends Answer {
  pdfOption?: {
    /** Base size in points. */
    fontSize?: number
    header?: Record<string, unknown>
    footer?: Record<string, unknown>
  } & Partial<Record<PdfModule, Record<string, unknown>>>
}

/** Each module has its own options: a number, where everything above 0 means "on", or the page format as a string. */
export type PdfModule = 'tasks' | 'calendar' | 'handover' | 'news' | 'ideas' | 'handbook' | 'housekeeping'
