import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import type { Database } from '../../core/data/database.ts'
import { deleteEntryData, occurrencesWithData } from '../../entries/readers.ts'
import { columnsOf, cutRulesAfter, rulesOf } from './rule.ts'
import { laterOccurrences } from './series.ts'
import type { OccurrenceWithRule, SeriesTables } from './seriesKind.ts'

/**
 * Deletes an occurrence, alone or with all later ones except those that were started or have taken place.
 * `beforeDelete` is called with the occurrences that will be deleted, while they still exist. Call this inside a
 * transaction.
 */
export function removeOccurrence(
  db: Database,
  kind: SeriesTables,
  occurrence: OccurrenceWithRule,
  mode: EditMode,
  beforeDelete?: (dayIDs: number[]) => void,
) {
  const dayIDs = [occurrence.dayID]
  if (mode === 'future') {
    const deletable = laterOccurrences(db, kind, occurrence).filter(({ isFixed }) => !isFixed)
    dayIDs.push(...deletable.map(({ dayID }) => dayID))
  }
  beforeDelete?.(dayIDs)
  // Otherwise the series would continue as soon as an earlier occurrence is edited with all later ones.
  if (mode === 'future') endSeriesBefore(db, kind, occurrence)
  removeDays(db, kind, occurrence.taskID, dayIDs)
}

/**
 * Deletes occurrences. Also deletes the task or appointment if it has none left and won't get new ones. Call this inside
 * a transaction.
 */
export function removeDays(db: Database, kind: SeriesTables, taskID: number, dayIDs: number[]) {
  if (!dayIDs.length) return
  const entry = { kind: kind.name, ID: taskID }
  // Only some occurrences have comments, files and the like that have to be deleted, too.
  const daysWithData = occurrencesWithData(db, entry)
  for (const dayID of dayIDs) db.run(`DELETE FROM ${kind.days} WHERE taskID = ? AND dayID = ?`, taskID, dayID)
  const deletedWithData = dayIDs.filter(dayID => daysWithData.has(dayID))
  if (deletedWithData.length) deleteEntryData(db, entry, deletedWithData)

  const hasOccurrences = db.get(`SELECT 1 FROM ${kind.days} WHERE taskID = ?`, taskID)
  if (hasOccurrences) return
  const willGetOccurrences = db.get(`SELECT 1 FROM ${kind.entries} WHERE ID = ? AND nextDay IS NOT NULL`, taskID)
  if (willGetOccurrences) return
  db.run(`DELETE FROM ${kind.entries} WHERE ID = ?`, taskID)
  deleteEntryData(db, entry)
}

/** Ends a series before this occurrence, but keeps all occurrences. */
export function endSeriesBefore(db: Database, kind: SeriesTables, occurrence: OccurrenceWithRule) {
  const rules = cutRulesAfter(rulesOf(occurrence), occurrence.planned - 1)
  db.update(kind.entries, occurrence.taskID, { nextDay: null, ...columnsOf(rules) })
}
