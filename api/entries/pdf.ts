import type { Answer } from '../common.ts'

/** How something is printed. What has no name here is a part of it, which is printed or not. */
export interface PdfOptions {
  format?: 'portrait' | 'landscape'
  picturesPerRow?: number
  fontSize?: { name: string; point: number }
  [part: string]: unknown
}

/** By their place (left, center, right), or in that order. */
export type PdfEdge = Record<string, unknown> | unknown[]

/** What every request for a PDF says of the paper; the answer is the file. */
export interface PdfRequest {
  pdfOption: PdfOptions
  /** The texts around each page. */
  header?: PdfEdge
  footer?: PdfEdge
}

/** POST pdf/getDefaultPDFSettings: how a quorl prints by default. */
export interface PdfSettings extends Answer {
  pdfOption?: {
    /** The base size in points. */
    fontSize?: number
    header?: Record<string, unknown>
    footer?: Record<string, unknown>
  } & Partial<Record<PdfModule, Record<string, unknown>>>
}

/** Each has its options by name: a number, of which all above 0 mean "on", or the format as a word. */
export type PdfModule = 'tasks' | 'calendar' | 'handover' | 'news' | 'ideas' | 'handbook' | 'housekeeping'
