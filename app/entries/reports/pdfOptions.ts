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
  const { module, options: defaultsOfKind } = pdfKind(kind)
  const options: PdfOptions = { format: 'portrait', picturesPerRow: 2, ...defaultsOfKind }
  for (const [key, value] of Object.entries(settings?.pdfOption?.[module] ?? {})) {
    options[key] = key === 'format' ? value : Number(value) > 0
  }
  // The hotel's settings can't switch this off.
  if (defaultsOfKind?.version === true) options.version = true
  const [, normalSize] = fontSizes(kind, settings)
  if (normalSize) options.fontSize = normalSize
  return options
}

/** Returns the header and footer texts of each page, in the format that requests for this kind of document use. */
export function headerAndFooter(
  kind: PrintedKind,
  { pdfOption: { header, footer } = {} }: PdfSettings = { success: false },
) {
  if (!pdfKind(kind).sendsArrays) return { header, footer }
  return { header: header && Object.values(header), footer: footer && Object.values(footer) }
}
