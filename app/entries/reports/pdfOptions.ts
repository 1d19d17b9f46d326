import { lang } from '@/i18n/lang.ts'
import type { PdfOptions, PdfSettings } from '@api/entries/pdf.ts'
import { pdfKind, type PrintedKind } from './pdfKinds.ts'

/** Returns three font sizes to select from, around the default for this kind of document. */
export function fontSizes(kind: PrintedKind, settings: PdfSettings = { success: false }) {
  const base = Number(settings.pdfOption?.fontSize)
  if (!base) return []
  const normal = base + pdfKind(kind).extraPoints
  return [
    { name: lang.t('Big', 'pdf'), point: normal + 1.5 },
    { name: lang.t('Normal', 'pdf'), point: normal },
    { name: lang.t('Small', 'pdf'), point: normal - 1.5 },
  ]
}

/**
 * The default PDF options for a kind of document. The hotel's settings override them; there, numbers above 0 mean "on".
 */
export function defaultOptions(kind: PrintedKind, settings?: PdfSettings): PdfOptions {
  const { module, options } = pdfKind(kind)
  const hotelOptions = Object.entries(settings?.pdfOption?.[module] ?? {}).map(([key, value]) => [
    key,
    key === 'format' ? value : Number(value) > 0,
  ])
  const [, normal] = fontSizes(kind, settings)
  return {
    format: 'portrait',
    picturesPerRow: 2,
    ...options,
    ...Object.fromEntries(hotelOptions),
    ...(options?.version === true && { version: true }),
    ...(normal && { fontSize: normal }),
  }
}

/** Returns the header and footer texts of each page, in the format that requests for this kind of document use. */
export function headerAndFooter(
  kind: PrintedKind,
  { pdfOption: { header, footer } = {} }: PdfSettings = { success: false },
) {
  const edge = (texts?: Record<string, unknown>) => (pdfKind(kind).sendsArrays && texts ? Object.values(texts) : texts)
  return { header: edge(header), footer: edge(footer) }
}
