import type { Answer } from './common.ts'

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
