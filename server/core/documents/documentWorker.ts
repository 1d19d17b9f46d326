import type { TableCell } from 'pdfmake/interfaces.js'
import type { ListPage, PdfPage, PdfPart } from './pdf.ts'
import type { Cell, SheetSettings } from './spreadsheet.ts'

// Runs in the worker threads that `renderInWorker` uses.

/** The documents that can be rendered. Each takes settings, and parts that arrive in batches. */
export interface DocumentRenderers {
  makePdf: [settings: PdfPage, part: PdfPart]
  makeListPdf: [settings: ListPage, row: TableCell[]]
  makeSheet: [settings: SheetSettings, row: Cell[]]
}

type Renderer = (settings: never, parts: never[]) => Promise<Buffer>

// The PDF and spreadsheet libraries are loaded on demand: they are large, and few users need them.
const renderers: Record<keyof DocumentRenderers, () => Promise<Renderer>> = {
  makePdf: async () => (await import('./pdf.ts')).makePdf,
  makeListPdf: async () => (await import('./pdf.ts')).makeListPdf,
  makeSheet: async () => (await import('./spreadsheet.ts')).makeSheet,
}

/**
 * Parts of documents that are still being received, by job. If reading the parts fails, the job is never rendered, and
 * they stay here until the worker ends.
 */
const partsByJob = new Map<number, unknown[]>()

export function addParts(job: number, newParts: unknown[]) {
  const previousParts = partsByJob.get(job) ?? []
  partsByJob.set(job, [...previousParts, ...newParts])
}

export async function render(job: number, name: keyof DocumentRenderers, settings: unknown): Promise<Uint8Array> {
  const parts = partsByJob.get(job) ?? []
  partsByJob.delete(job)
  const renderer = await renderers[name]()
  return new Uint8Array(await renderer(settings as never, parts as never[]))
}
