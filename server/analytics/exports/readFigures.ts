/*
 * Gathers the numbers behind a table of analytics, keyed by the row they belong to. Tables of
 * activity and checklists have their own sources and return early. The others turn their settings
 * into metric keys, which are summed for a span of days, and a second span is read if there is a
 * comparison. Two clusters are compared within one span instead, as one row each.
 */
import type { StatTableName } from '../../../api/analytics/columns.ts'
import type { FigureExportRequest } from '../../../api/analytics/export.ts'
import type { Span as Answered } from '../../../api/analytics/calculateTable.ts'
import { keysOf, type TableFigures } from '../../../api/analytics/tableByName.ts'
import { hotelsOf, kindOfRows } from '../../../api/analytics/tableSettings.ts'
import type { Database } from '../../core/data/database.ts'
import { Refusal } from '../../core/refusal.ts'
import { readDay } from '../../core/time/localTime.ts'
import { day, unixNow } from '../../core/time/time.ts'
import type { Reader } from '../../entries/reports/report.ts'
import { labelsOfQuorl } from '../../operations/labels/labels.ts'
import { activityOf } from '../activity.ts'
import { completionOf } from '../entries/completion.ts'
import type { Span } from '../figure.ts'
import { addUp, written } from '../figures.ts'
import { requireFigures } from '../rights.ts'
import { sumsFor } from '../sumsFor.ts'

/**
 * Converts before removing duplicates, so that 1 and "1" count as the same hotel: [1, "1", 2]
 * becomes [1, 2].
 */
const numbersOf = (IDs: (number | string)[]) => [...new Set(IDs.map(Number))]

/**
 * Both ends belong to the span, hence the added 1: 31.12.2026 until 01.01.2027 are 2 days. An
 * unreadable date ends the request with status 400.
 */
function spanOf(startDate: string, endDate: string): Span & { days: number } {
  const [first, last] = [readDay(startDate), readDay(endDate)]
  if (first === undefined || last === undefined) throw new Refusal(400, 'Please enter a valid date')
  return { first, last, days: last - first + 1 }
}

function readActivity(reader: Reader, what: 'people' | 'devices', quorlIDs: number[]): TableFigures {
  // Must stay ahead of the query, so that the rights are checked before anything is counted.
  requireFigures(reader, 'member', quorlIDs)
  // Both limits are counted back from this moment, not from midnight.
  const [last30, last7] = [30, 7].map(days => unixNow() - days * day) as [number, number]
  const { result, all } = activityOf(reader.server.db, what, quorlIDs, last30, last7)
  const figures = result.map(({ quorlID, ...counts }) => [quorlID, written(counts)])
  return { now: { days: 1, figures: Object.fromEntries(figures), all: written(all) } }
}

type Asked = FigureExportRequest['reportParams']

async function readCompletion(reader: Reader, quorlIDs: number[], { startDate, endDate, filters = {} }: Asked) {
  const { result, all } = await completionOf(reader, quorlIDs, spanOf(startDate, endDate), filters)
  // Object keys become strings, which is why the titles below are stored under String(taskID),
  // too.
  const figures = result.map(({ taskID, total, done }) => [taskID, written({ total, done })])
  const hidden = reader.texts.t('No access', 'statistic')
  // A task without a title keeps its row and its counts, but shows the text for missing access.
  const titles = new Map(result.map(({ taskID, title }) => [String(taskID), title ?? hidden]))
  return { now: { days: 1, figures: Object.fromEntries(figures), all: written(all) }, titles }
}

interface ReadFigures extends TableFigures {
  /** Of rows that are no hotels, people or clusters. */
  titles?: Map<string, string>
}

/** Those of housekeeping, where the table has a column for each. */
export const labelsOf = (db: Database, table: StatTableName, [quorlID = 0]: number[]) =>
  table === 'credits_table_1'
    ? labelsOfQuorl(db, quorlID, 'housekeeping').filter(({ activationStatus }) => activationStatus === 'activated')
    : undefined

/** What the table in the app is made of, too. */
export async function readFigures(reader: Reader, asked: Asked): Promise<ReadFigures> {
  const { db } = reader.server
  const { table, area, areaCompare, byPerson, startDate, endDate, startDateCompare, endDateCompare } = asked
  const quorlIDs = numbersOf(hotelsOf(asked))
  // These three tables aren't made of metric keys and ignore the dates of a comparison, so they
  // leave before the keys are determined.
  if (table === 'activeUsersTableModule') return readActivity(reader, 'people', quorlIDs)
  if (table === 'activeDevicesTableModule') return readActivity(reader, 'devices', quorlIDs)
  if (table === 'taskCompletionTableModule') return readCompletion(reader, quorlIDs, asked)

  // The labels come from the first hotel only and must be known before keysOf, which receives them
  // with the settings.
  const labels = labelsOf(db, table, quorlIDs)
  const keys = keysOf(table, { ...asked, labels })
  const read = async (hotels: number[], span: Span) => sumsFor(reader, keys, hotels, span, byPerson)

  const { days, ...span } = spanOf(startDate, endDate)
  // Each cluster is added up to a single row under its name. Duplicates are removed within a
  // cluster, not across them, so a hotel in both counts in both.
  if (area && areaCompare && kindOfRows(table, asked, byPerson) === 'area') {
    const figures: Answered['figures'] = {}
    for (const { name, quorlIDs } of [area, areaCompare]) {
      figures[name] = written(addUp(await read(numbersOf(quorlIDs), span)))
    }
    return { now: { days, figures }, labels }
  }
  // The days are worked out anew for each period, since the compared one may have another length.
  async function rowsOf(from: string, to: string): Promise<Answered> {
    const { days, ...span } = spanOf(from, to)
    const sums = await read(quorlIDs, span)
    return { days, figures: Object.fromEntries([...sums].map(([ID, one]) => [ID, written(one)])) }
  }
  return {
    now: await rowsOf(startDate, endDate),
    before: startDateCompare && endDateCompare ? await rowsOf(startDateCompare, endDateCompare) : undefined,
    labels,
  }
}
