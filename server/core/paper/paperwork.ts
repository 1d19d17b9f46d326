import type { TableCell } from 'pdfmake/interfaces.js'
import type { ListPage, PdfPage, PdfPart } from './pdf.ts'
import type { Cell, SheetForm } from './spreadsheet.ts'

// What `aside` has done in another thread.

/** What can be made, each from its settings and from parts that come bit by bit. */
export interface Crafts {
  makePdf: [settings: PdfPage, part: PdfPart]
  makeListPdf: [settings: ListPage, row: TableCell[]]
  makeSheet: [settings: SheetForm, row: Cell[]]
}

type Maker = (settings: never, parts: never[]) => Promise<Buffer>

// Both libraries are large, and few people print.
const makers: Record<keyof Crafts, () => Promise<Maker>> = {
  makePdf: async () => (await import('./pdf.ts')).makePdf,
  makeListPdf: async () => (await import('./pdf.ts')).makeListPdf,
  makeSheet: async () => (await import('./spreadsheet.ts')).makeSheet,
}

/** What is never made, since its reader failed, goes with the thread. */
const partsOf = new Map<number, unknown[]>()

export function addParts(job: number, more: unknown[]) {
  partsOf.set(job, [...(partsOf.get(job) ?? []), ...more])
}

export async function make(job: number, name: keyof Crafts, settings: unknown): Promise<Uint8Array> {
  const parts = partsOf.get(job) ?? []
  partsOf.delete(job)
  const maker = await makers[name]()
  return new Uint8Array(await maker(settings as never, parts as never[]))
}
