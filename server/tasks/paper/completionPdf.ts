/*
 * Lays out a checklist statistic as parts of a PDF: a title, a line on how it was counted, a table
 * with a coloured row for each date group and, if wanted, the list of problems. Counting and
 * colours come from the helpers of checklistStatistic.ts, and the same filters go into the rows
 * and into the average, so the two agree on what counts as done.
 */
import {
  averageOf,
  doneOf,
  groupLabel,
  heatOf,
  remarksOf,
  type CompletionPdfRequest,
  type CompletionStatisticAnswer,
  type DateWords,
  type Heat,
} from '../../../api/checklistStatistic.ts'
import type { TableCell } from 'pdfmake/interfaces.js'
import type { PdfPart } from '../../core/pdf.ts'
import type { Texts } from '../../core/texts.ts'
import { day as secondsOfDay } from '../../core/time.ts'
import { widths } from './pdfContent.ts'

/**
 * Days arrive as whole days since 1970, so day 1 is 2 January 1970. They are midnights in UTC and
 * must be formatted in UTC: a zone west of it would print the day before.
 */
const wordsOf = (locale: string): DateWords => ({
  day: day =>
    new Date(day * secondsOfDay * 1000).toLocaleDateString(locale, {
      timeZone: 'UTC',
      weekday: 'short',
      day: '2-digit',
      month: '2-digit',
      year: 'numeric',
    }),
  // Months count from 0, so 0 is January. The year only completes the date and is not printed.
  month: index => new Date(Date.UTC(2000, index)).toLocaleDateString(locale, { timeZone: 'UTC', month: 'long' }),
})

/**
 * Gives all cells of a row the same look. A colour that is not set leaves its key out, so the cell
 * keeps the default.
 */
const coloured = (cells: string[], { backgroundColor, color }: Heat, bold = false): TableCell[] =>
  cells.map(text => ({ text, bold, ...(backgroundColor && { fillColor: backgroundColor }), ...(color && { color }) }))

/** How the checklists of an entry were answered, in the colours of the screen. */
export function completionPdf(
  title: string,
  { statistics, errorSummary, repeatType }: CompletionStatisticAnswer,
  filters: CompletionPdfRequest['filters'],
  texts: Texts,
): PdfPart[] {
  const { t } = texts
  const words = wordsOf(texts.locale)
  const average = averageOf(statistics, filters)
  const rows = statistics.map(row => {
    const done = doneOf(row, filters)
    // 7 of 9 gives 78%. A group without items gets an empty cell, which also avoids dividing by
    // zero.
    const share = row.questCount ? `${Math.round((done * 100) / row.questCount)}%` : ''
    const remarks = remarksOf(row, texts).map(({ text }) => text)
    return coloured(
      [groupLabel(row.dateGroup, repeatType, texts, words), `${done}/${row.questCount}`, share, remarks.join(', ')],
      heatOf(done, row.questCount),
    )
  })
  // The three empty cells are needed because pdfmake expects as many cells as there are columns.
  // Without an average the row is left out below.
  const last =
    average &&
    coloured([t('Average %percent%', 'tasks', { '%percent': average.percent }), '', '', ''], average.heat, true)
  // Filters that are off are removed, so that the sentence does not end in stray full stops.
  const counted = [
    filters.countSkippedAsDone && t('Skipped items count as done', 'tasks'),
    filters.countProblemAsDone && t('Problems count as done', 'tasks'),
  ].filter(Boolean)
  return [
    { text: title, style: 'title' },
    {
      text: [t('How complete the checklists were', 'tasks'), ...counted].join('. '),
      style: 'quiet',
      margin: [0, 0, 0, 8],
    },
    rows.length
      ? { table: { widths: widths(5, 2, 2, 7), body: [...rows, ...(last ? [last] : [])] }, layout: 'rows' }
      : t('There was nothing to answer in this time.', 'tasks'),
    ...(filters.errorSummary && errorSummary.length
      ? [
          { text: t('What was a problem', 'tasks'), style: 'heading' },
          {
            table: { widths: widths(1, 12), body: errorSummary.map(({ quest, count }) => [`${count} ×`, quest]) },
            layout: 'rows',
          },
        ]
      : []),
  ]
}
