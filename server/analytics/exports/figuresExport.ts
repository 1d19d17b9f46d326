/*
 * Reads a table of figures once and gives it out as a sheet or on paper. Both ways go through
 * `chosenFigures`, which names and sorts the rows, keeps the chosen columns and decides whether a
 * total makes sense. `figuresExport` flattens the result and puts the total at the end, while
 * `figuresPdf` puts it first and leaves the layout to `tablesOnPaper`. The two objects serve the
 * export routes and are also what the reports in `figureReports.ts` are built on.
 */
import type { FastifyInstance } from 'fastify'
import type { FigureExportRequest } from '../../../api/analytics/export.ts'
import type { FigureRow } from '../../../api/analytics/calculateTable.ts'
import { headingsOf, headingText } from '../../../api/analytics/headings.ts'
import type { AnalyticsTool } from '../../../api/analytics/statistics.ts'
import { tableByName } from '../../../api/analytics/tableByName.ts'
import { kindOfRows, type RowKind } from '../../../api/analytics/tableSettings.ts'
import { inWordsOf } from '../../../api/texts/givenNames.ts'
import { toolsOf } from '../../core/house/tools.ts'
import { id, record } from '../../core/requests/schemas.ts'
import type { Texts } from '../../core/texts.ts'
import { tableOf, type PaperReport, type Reader, type TableReport } from '../../entries/reports/report.ts'
import { paperRoute, tableRoute } from '../../entries/reports/reportRoutes.ts'
import { namesOf } from '../figures.ts'
import { reportParams } from './askedTable.ts'
import { houseTool } from './houseTool.ts'
import { todayFor } from './openPart.ts'
import { readFigures } from './readFigures.ts'
import { tablesOnPaper, type FigureColumn } from './tablesOnPaper.ts'

/**
 * Tries the names of the house first, then the hotels' own tools by key, and falls back to a
 * general word if the tool isn't found.
 */
const toolName = ({ server, texts }: Reader, tool: AnalyticsTool): string =>
  houseTool(tool, texts) ??
  inWordsOf(texts, toolsOf(server.db).find(({ key }) => key === tool)?.name ?? texts.t('Analytics', 'analytics'))

/** Clusters bear their names as keys. */
function namesOfRows({ server: { db } }: Reader, kind: RowKind, keys: string[]): (key: string) => string {
  if (kind === 'area') return key => key
  // Any kind but a person is looked up as a hotel here. Tasks must therefore bring their own
  // `titles`, which `chosenFigures` prefers to this lookup.
  const names = namesOf(db, kind === 'person' ? 'users' : 'quorls', keys)
  return key => names[key] ?? ''
}

const headOf = (kind: RowKind, { t }: Texts) =>
  ({
    quorl: t('Hotel', 'statistic'),
    person: t('Person', 'statistic'),
    area: t('Cluster', 'statistic'),
    task: t('Task', 'statistic'),
  })[kind]

/** The rows of a table and its chosen columns: each with the range before, where it is compared. */
async function chosenFigures(reader: Reader, { reportParams: asked, reportColumns }: FigureExportRequest) {
  const { texts } = reader
  const { table, byPerson, startDate, endDate, startDateCompare, endDateCompare } = asked
  const figures = await readFigures(reader, asked)
  const { columns, rows, total } = tableByName(table, asked, figures, byPerson)
  const kind = kindOfRows(table, asked, byPerson)
  const keys = rows.map(({ key }) => key)
  const { titles } = figures
  const nameOf = titles ? (key: string) => titles.get(key) ?? '' : namesOfRows(reader, kind, keys)
  const { compare } = new Intl.Collator(texts.locale)
  // Sorted by the names that people see, in the order of their language, and not by key. Rows
  // without a name have an empty one and come first.
  const sorted = rows.toSorted((a, b) => compare(nameOf(a.key), nameOf(b.key)))
  const all = kind === 'quorl' ? texts.t('All properties', 'statistic') : texts.t('All', 'statistic')

  // A single hotel is all that there is to tell.
  const isAddedUp = kind !== 'area' && !(kind === 'quorl' && rows.length === 1)

  // Only says which columns are shown: their order remains that of the table, whatever the order
  // of the request.
  const chosen = new Set(reportColumns.map(Number))
  // Made for all columns, not just the chosen ones, because `at` below has to mean the same place
  // in `columns`, `headings` and the cells of a row.
  const headings = headingsOf(columns, texts)
  // Who works here is told as of now.
  const days = asked.selectedTool === 'member' ? undefined : `${startDate} – ${endDate}`
  // Clusters get no total since they can share hotels: with hotel 1 in one and hotels 1 and 2 in
  // the other, hotel 1 would count twice.
  return {
    title: `${toolName(reader, asked.selectedTool)} ${days ?? todayFor(reader)}`,
    days,
    rows: sorted,
    total: isAddedUp ? total : undefined,
    names: {
      label: headOf(kind, texts),
      width: 30,
      // The total is recognised by identity, so it must be passed on as the same object and not as
      // a copy.
      cell: row => (row === total ? all : nameOf(row.key) || null),
    } as FigureColumn,
    columns: columns.flatMap((column, at): FigureColumn[][] => {
      if (!chosen.has(column.uniqueId)) return []
      const label = headingText(headings[at]!)
      const now: FigureColumn = { label, cell: ({ cells }) => cells[at]?.value ?? null }
      // Each column becomes a group of one or two. Only a `separate` one gets its earlier value
      // beside it, and only if there are days to compare with.
      if (!startDateCompare || column.isComparable !== 'separate') return [[now]]
      const before = `${label}, ${startDateCompare} – ${endDateCompare}`
      return [[now, { label: before, cell: ({ cells }) => cells[at]?.before ?? null }]]
    }),
  }
}

const report = {
  caption: ({ t }: Texts) => t('Analytics', 'analytics'),
  group: 'analytics',
  accessedType: 'analytics',
  asked: record({ reportParams, reportColumns: { type: 'array', items: id, minItems: 1, maxItems: 500 } }),
} as const

/** A table of figures, as it is seen in analytics. */
export const figuresExport: TableReport<FigureExportRequest> = {
  ...report,
  type: 'figuresExport',
  async table(reader, asked) {
    const { title, days, names, columns, rows, total } = await chosenFigures(reader, asked)
    // Apart from the others, so that whoever sums a column up doesn't count all twice.
    const gap = { key: '', cells: [] }
    // Tables of several weeks end up below each other, and a sheet has no title.
    const ofDays = days
      ? [
          {
            label: reader.texts.t('Days', 'statistic'),
            width: 24,
            // The gap stays empty in this column too, whereas the total bears the days like any
            // other row.
            cell: (row: FigureRow) => (row === gap ? null : days),
          },
        ]
      : []
    // Two hotels thus give four rows: both hotels, the gap and the total. Without a total there is
    // no gap either.
    return tableOf([names, ...ofDays, ...columns.flat()], [total ? [...rows, gap, total] : rows], title)
  },
}

export const figuresPdf: PaperReport<FigureExportRequest> = {
  ...report,
  type: 'figuresPDF',
  async paper(reader, asked) {
    const { title, rows, total, ...figures } = await chosenFigures(reader, asked)
    // The columns stay in their groups here, so that a value and the one before it reach
    // `tablesOnPaper` as a pair.
    const all = { ...figures, rows: total ? [total, ...rows] : rows }
    const parts = tablesOnPaper(all, asked.pdfOption, reader.texts.locale)
    return { title, parts: [[{ text: title, style: 'title' }, ...parts]] }
  },
}

export function figureExports(app: FastifyInstance) {
  tableRoute(app, '/analytics/export/data', figuresExport)
  paperRoute(app, '/analytics/export/pdf', figuresPdf)
}
