import type { Id } from '../../../api/common.ts'
import { dateOperators, type ReportFilterDefinition } from '../../../api/entries/reports.ts'
import type { Database } from '../../core/data/database.ts'
import { visibleQuorls } from '../../core/org/directory.ts'
import type { ReportContext } from './report.ts'

type Detail = ReportFilterDefinition['detail']

export const filterBy = (caption: string, inputType: Detail['inputType']): ReportFilterDefinition => ({
  caption,
  detail: { inputType },
})

/** Defines a filter that selects one option. `none` is the label for no selection, unless that means "All". */
export const filterByChoice = (caption: string, options: Detail['options'], none?: string): ReportFilterDefinition => ({
  caption,
  detail: { inputType: 'choice', options, none },
})

export const filterByNode = (caption: string, tree: Detail['tree']): ReportFilterDefinition => ({
  caption,
  detail: { inputType: 'tree', tree },
})

export const filterByDate = (caption: string): ReportFilterDefinition => ({
  caption,
  operators: dateOperators,
  detail: { inputType: 'date' },
})

/** Returns the names of hotels by their ID, sorted by name. */
export function quorlNames(db: Database, quorlIDs: number[]): Map<number, string> {
  const quorls = db.all<{ ID: number; name: string }>(
    'SELECT ID, name FROM quorls WHERE ID IN (SELECT value FROM json_each(?)) ORDER BY folded(name)',
    JSON.stringify(quorlIDs),
  )
  return new Map(quorls.map(({ ID, name }) => [ID, name]))
}

/**
 * Returns a function that looks up the name of a hotel, to tell apart rooms with the same number. The name is empty if
 * there is only one hotel.
 */
export function hotelLabels(db: Database, quorlIDs: number[]): (quorlID: Id) => string {
  const names = quorlIDs.length > 1 ? quorlNames(db, quorlIDs) : undefined
  return quorlID => names?.get(Number(quorlID)) ?? ''
}

/** Filter for one of the user's hotels. Users with a single hotel don't get it. */
export function filterByQuorl({
  server: { db },
  session,
  texts: { t },
}: ReportContext): Record<string, ReportFilterDefinition> {
  const names = quorlNames(db, visibleQuorls(db, session).accessibleIDs)
  if (names.size < 2) return {}
  const options = Array.from(names, ([ID, name]) => ({ value: String(ID), label: name }))
  return { quorlID: filterByChoice(t('Quorl', 'home'), options) }
}
