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

const coloured = (cells: string[], { backgroundColor, color }: CellColors, bold = false): TableCell[] =>
  cells.map(text => ({ text, bold, ...(backgroundColor && { fillColor: backgroundColor }), ...(color && { color }) }))

const rowsPerTable = 100

/** Splits a long table into several that look like one, so that the PDF is generated in batches. */
const tablesOf = (rows: TableCell[][]): PdfPart[] =>
  Array.from({ length: Math.ceil(rows.length / rowsPerTable) }, (_, at) => ({
    table: { widths: widths(5, 2, 2, 7), body: rows.slice(at * rowsPerTable, (at + 1) * rowsPerTable) },
    layout: 'rows',
  }))

/** Returns the content of a PDF about completed checklists, in the colours of the app. */
export function completionParts(
  title: string,
  { statistics, errorSummary, repeatType }: CompletionStatisticAnswer,
  filters: CompletionPdfRequest['filters'],
  texts: Texts,
): PdfPart[] {
  const { t } = texts
  const formats = dateFormats(texts.locale)
  const average = averageOf(statistics, filters)
  const rows = statistics.map(row => {
    const done = completedCount(row, filters)
    const share = row.questCount ? formatPercent((done * 100) / row.questCount, texts.locale) : ''
    const remarks = otherCounts(row, texts).map(({ text }) => text)
    return coloured(
      [groupLabel(row.dateGroup, repeatType, texts, formats), `${done}/${row.questCount}`, share, remarks.join(', ')],
      cellColorsOf(done, row.questCount),
    )
  })
  const averageRow =
    average &&
    coloured(
      [t('Average %percent', 'tasks', { '%percent': formatPercent(average.percent, texts.locale) }), '', '', ''],
      average.heat,
      true,
    )
  const countingRules = [
    filters.countSkippedAsDone && t('Skipped items count as done', 'tasks'),
    filters.countProblemAsDone && t('Problems count as done', 'tasks'),
  ].filter(Boolean)
  return [
    { text: title, style: 'title' },
    {
      text: [t('How complete the checklists were', 'tasks'), ...countingRules].join('. '),
      style: 'quiet',
      margin: [0, 0, 0, 8],
    },
    ...(rows.length
      ? tablesOf(averageRow ? [...rows, averageRow] : rows)
      : [t('There was nothing to answer in this period.', 'tasks')]),
    ...(filters.errorSummary && errorSummary.length
      ? [
          { text: t('Problems', 'tasks'), style: 'heading' },
          {
            table: { widths: widths(1, 12), body: errorSummary.map(({ quest, count }) => [`${count} ×`, quest]) },
            layout: 'rows',
          },
        ]
      : []),
  ]
}
