import {
  averageOf,
  completedCount,
  groupLabel,
  cellColorsOf,
  otherCounts,
  type CompletionPdfRequest,
  type CompletionStatisticAnswer,
  type DateWords,
  type CellColors,
} from '../../../api/tasks/checklistStatistic.ts'
import { formatPercent } from '../../../api/numbers.ts'
import type { TableCell } from 'pdfmake/interfaces.js'
import type { PdfPart } from '../../core/documents/pdf.ts'
import type { Texts } from '../../core/texts.ts'
import { secondsPerDay } from '../../core/time/time.ts'
import { widths } from './pdfContent.ts'

function dateFormats(locale: string): DateWords {
  const formatOf = (options: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(locale, { timeZone: 'UTC', ...options })
  // Create the date formats only once, since that takes longer than formatting a hundred dates.
  const day = formatOf({ weekday: 'short', day: '2-digit', month: '2-digit', year: 'numeric' })
  const month = formatOf({ month: 'long' })
  return {
    day: date => day.format(date * secondsPerDay * 1000),
    month: index => month.format(Date.UTC(2000, index)),
  }
}

/** Returns a row of the table in these colours. */
function colouredRow(
  texts: string[],
  { backgroundColor, color }: CellColors,
  { isBold = false }: { isBold?: boolean } = {},
): TableCell[] {
  const style: { bold: boolean; fillColor?: string; color?: string } = { bold: isBold }
  if (backgroundColor) style.fillColor = backgroundColor
  if (color) style.color = color
  return texts.map(text => ({ text, ...style }))
}

const rowsPerTable = 100

/** Splits a long table into several that look like one, so that the PDF is generated in batches. */
function tablesOf(rows: TableCell[][]): PdfPart[] {
  const tables: PdfPart[] = []
  for (let start = 0; start < rows.length; start += rowsPerTable) {
    const body = rows.slice(start, start + rowsPerTable)
    tables.push({ table: { widths: widths(5, 2, 2, 7), body }, layout: 'rows' })
  }
  return tables
}

/** Returns the content of a PDF about completed checklists, in the colours of the app. */
export function completionParts(
  title: string,
  answer: CompletionStatisticAnswer,
  filters: CompletionPdfRequest['filters'],
  texts: Texts,
): PdfPart[] {
  const { t } = texts
  const explanation = [t('How complete the checklists were', 'tasks')]
  if (filters.countSkippedAsDone) explanation.push(t('Skipped items count as done', 'tasks'))
  if (filters.countProblemAsDone) explanation.push(t('Problems count as done', 'tasks'))
  const parts: PdfPart[] = [
    { text: title, style: 'title' },
    { text: explanation.join('. '), style: 'quiet', margin: [0, 0, 0, 8] },
  ]

  const rows = tableRows(answer, filters, texts)
  if (rows.length) parts.push(...tablesOf(rows))
  else parts.push(t('There were no checklists to fill in during this period.', 'tasks'))

  const { errorSummary } = answer
  if (filters.errorSummary && errorSummary.length) {
    const body = errorSummary.map(({ quest, count }) => [`${count} ×`, quest])
    parts.push({ text: t('Problems', 'tasks'), style: 'heading' })
    parts.push({ table: { widths: widths(1, 12), body }, layout: 'rows' })
  }
  return parts
}

/** Returns a row for each period, and one for the average. */
function tableRows(
  { statistics, repeatType }: CompletionStatisticAnswer,
  filters: CompletionPdfRequest['filters'],
  texts: Texts,
): TableCell[][] {
  const formats = dateFormats(texts.locale)
  const rows = statistics.map(row => {
    const label = groupLabel(row.dateGroup, repeatType, texts, formats)
    const done = completedCount(row, filters)
    const share = row.questCount ? formatPercent((done * 100) / row.questCount, texts.locale) : ''
    const remarks = otherCounts(row, texts).map(({ text }) => text)
    const cells = [label, `${done}/${row.questCount}`, share, remarks.join(', ')]
    return colouredRow(cells, cellColorsOf(done, row.questCount))
  })
  const average = averageOf(statistics, filters)
  if (rows.length && average) {
    const percent = formatPercent(average.percent, texts.locale)
    const label = texts.t('Average %percent', 'tasks', { '%percent': percent })
    rows.push(colouredRow([label, '', '', ''], average.heat, { isBold: true }))
  }
  return rows
}
