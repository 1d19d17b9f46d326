import type { PdfEdge } from '../../../api/entries/pdf.ts'
import type { Content, TableCell, TDocumentDefinitions } from 'pdfmake/interfaces.js'
import pdfmake from 'pdfmake'
import { splitByFont, fonts } from './fonts.ts'
import { fontSizeOf } from './fontSize.ts'
import { preparePdfContent } from './preparePdfContent.ts'
import { richContent, type PdfImage } from './richContent.ts'

pdfmake.setFonts(fonts)
// Pictures are passed as data URLs: no text can make the server load a URL or a file.
pdfmake.setUrlAccessPolicy(() => false)
const fontFiles = Object.values(fonts).flatMap(font => Object.values(font))
pdfmake.setLocalAccessPolicy(path => fontFiles.includes(path))
pdfmake.setTableLayouts({
  // Lines only between rows, with space around the text.
  rows: {
    paddingLeft: () => 3,
    paddingRight: () => 3,
    hLineWidth: at => (at ? 0.5 : 0),
    vLineWidth: () => 0,
    hLineColor: () => '#dfe3e8',
    paddingTop: () => 4,
    paddingBottom: () => 4,
  },
})

export interface PdfPage {
  title: string
  /** A sentence above the content. */
  remark?: string
  /** "landscape". Any other value means portrait. */
  format?: string
  /** In points. */
  fontSize?: number
  /** Texts with the placeholders "%page", "%pages" and "%date", or a `PdfPicture`. */
  header?: PdfEdge
  footer?: PdfEdge
  /** Today's date, formatted for the reader. */
  date: string
}

/** A picture for a PDF, as a data URL. */
export interface PdfPicture {
  image: string
}

/** A table that repeats its header on each page. */
export interface ListPage extends PdfPage {
  head: string[]
  widths: string[]
}

/** Part of a PDF: content for pdfmake, or HTML with its pictures by file name. */
export type PdfPart = Content | { html: string; pictures?: Record<string, PdfImage> }

const alignments = ['left', 'center', 'right'] as const

/** Returns the function by which pdfmake renders the header or footer of each page. */
function pageEdge(edge: PdfEdge = {}, date: string) {
  const contents = Array.isArray(edge) ? edge : alignments.map(alignment => edge[alignment])
  return (page: number, pageCount: number): Content => ({
    margin: [40, 20, 40, 0],
    fontSize: 8,
    color: '#5a6675',
    columns: alignments.map((alignment, index): Content => {
      const content = contents[index] ?? ''
      if (typeof content === 'object') return { alignment, image: (content as PdfPicture).image, fit: [90, 24] }
      const text = String(content)
        .replaceAll('%pages', String(pageCount))
        .replaceAll('%page', String(page))
        .replaceAll('%date', date)
      return { alignment, text: splitByFont(text) }
    }),
  })
}

export async function makePdf(page: PdfPage, parts: PdfPart[]): Promise<Buffer> {
  const { title, remark, format, header, footer, date } = page
  const fontSize = fontSizeOf(page.fontSize)
  const content = parts.flatMap(part =>
    part instanceof Object && 'html' in part ? richContent(part.html, part.pictures) : part,
  )
  if (remark) content.unshift({ text: remark, style: 'remark' })
  const document: TDocumentDefinitions = {
    pageSize: 'A4',
    pageOrientation: format === 'landscape' ? 'landscape' : 'portrait',
    pageMargins: [40, 50, 40, 50],
    info: { title },
    defaultStyle: { font: 'DejaVu', fontSize, lineHeight: 1.2 },
    styles: {
      title: { fontSize: fontSize * 1.6, bold: true, margin: [0, 0, 0, 6] },
      heading: { fontSize: fontSize * 1.15, bold: true, margin: [0, 14, 0, 4] },
      quiet: { color: '#5a6675' },
      remark: { color: '#5a6675', margin: [0, 0, 0, 8] },
    },
    header: pageEdge(header, date),
    footer: pageEdge(footer, date),
    content: preparePdfContent(content),
  }
  return pdfmake.createPdf(document).getBuffer()
}

export function makeListPdf({ head, widths, ...page }: ListPage, rows: TableCell[][]): Promise<Buffer> {
  const body = [head.map(text => ({ text, bold: true })), ...rows]
  return makePdf(page, [
    { text: page.title, style: 'title' },
    { table: { headerRows: 1, widths, body }, layout: 'rows' },
  ])
}
