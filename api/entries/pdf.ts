import type { Answer } from '../common.ts'

/** How to print an entry or a list. All other fields say which parts of it to print. */
export interface PdfOptions {
  format?: 'portrait' | 'landscape'
  picturesPerRow?: number
  fontSize?: { name: string; point: number }
  [part: string]: unknown
}

/**
 * Texts at the top or bottom of a page: an object with the positions left, center and right, or a list in that order.
 */
export type PdfEdge = Record<string, unknown> | unknown[]

/** Layout fields in every request for a PDF. The response is the file. */
export interface PdfRequest {
  pdfOption: PdfOptions
  /** Texts at the top and bottom of each page. */
  header?: PdfEdge
  footer?: PdfEdge
}

/** POST pdf/getDefaultPDFSettings: default print settings of a hotel. */
export interface PdfSettings extends Answer {
  pdfOption?: {
    /** Base size in points. */
    fontSize?: number
    header?: Record<string, unknown>
    footer?: Record<string, unknown>
  } & Partial<Record<PdfModule, Record<string, unknown>>>
}

/**
 * The modules that have their own PDF options. An option is the page format, or a number, where everything above 0
 * means "on".
 */
export type PdfModule = 'tasks' | 'calendar' | 'handover' | 'news' | 'ideas' | 'handbook' | 'housekeeping'
