import { lang } from '@/i18n/lang.ts'
import type { PdfModule, PdfSettings } from '@api/pdf.ts'
import type { TaskPdfOptions } from '@api/tasks.ts'

export interface FontSize {
  name: string
  point: number
}

export const defaultOptions = (): TaskPdfOptions => ({
  type: 'list',
  format: 'portrait',
  picturesPerRow: 2,
  tableCol: true,
  description: true,
  checklist: true,
  checklistDetails: true,
  table: { priority: true, deadline: true, type: true, title: true, location: true, attachements: true },
})

/** Three steps around what the quorl prints in. */
export function fontSizes(base: number): FontSize[] {
  const normal = base + 2
  return [
    { name: lang.t('Big', 'pdf'), point: normal + 1.5 },
    { name: lang.t('Normal', 'pdf'), point: normal },
    { name: lang.t('Small', 'pdf'), point: normal - 1.5 },
  ]
}

/**
 * The options as the quorl wants them by default for a module: what it says as a number is on above 0. Some things are
 * printed larger than others, by so many points.
 */
export function withSettings(
  options: TaskPdfOptions,
  { pdfOption }: PdfSettings,
  module: PdfModule = 'tasks',
  larger = 0,
): TaskPdfOptions {
  const own = Object.entries(pdfOption?.[module] ?? {}).map(([key, value]) => [
    key,
    key === 'format' ? value : Number(value) > 0,
  ])
  const fontSize = pdfOption?.fontSize ? fontSizes(Number(pdfOption.fontSize) + larger)[1] : undefined
  return { ...options, ...Object.fromEntries(own), ...(fontSize && { fontSize }) }
}
