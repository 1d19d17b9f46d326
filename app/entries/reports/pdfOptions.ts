import { lang } from '@/i18n/lang.ts'
import type { PdfOptions, PdfSettings } from '@api/entries/pdf.ts'
import { pdfKind, type PrintedKind } from './pdfKinds.ts'

/** Three steps around the size that is usual for the kind. */
export function fontSizes(kind: PrintedKind, settings: PdfSettings = { success: false }) {
  const base = Number(settings.pdfOption?.fontSize)
  if (!base) return []
  const normal = base + pdfKind(kind).larger
  return [
    { name: lang.t('Big', 'pdf'), point: normal + 1.5 },
    { name: lang.t('Normal', 'pdf'), point: normal },
    { name: lang.t('Small', 'pdf'), point: normal - 1.5 },
  ]
}

/** How the hotel prints such things: of its settings, what is a number is on above 0. */
export function usualOptions(kind: PrintedKind, settings?: PdfSettings): PdfOptions {
  const { module, options } = pdfKind(kind)
  const own = Object.entries(settings?.pdfOption?.[module] ?? {}).map(([key, value]) => [
    key,
    key === 'format' ? value : Number(value) > 0,
  ])
  const [, normal] = fontSizes(kind, settings)
  return {
    format: 'portrait',
    picturesPerRow: 2,
    ...options,
    ...Object.fromEntries(own),
    ...(options?.version === true && { version: true }),
    ...(normal && { fontSize: normal }),
  }
}

/** The texts around each page, as this kind sends them. */
export function edgesOf(kind: PrintedKind, { pdfOption: { header, footer } = {} }: PdfSettings = { success: false }) {
  const edge = (texts?: Record<string, unknown>) => (pdfKind(kind).listsEdges && texts ? Object.values(texts) : texts)
  return { header: edge(header), footer: edge(footer) }
}
