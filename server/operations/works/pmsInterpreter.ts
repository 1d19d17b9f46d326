import { hasValue } from '../../../api/common.ts'
import type { PmsFieldItem } from '../../../api/operations/works/pmsFields.ts'
import type { Database } from '../../core/data/database.ts'

/** The fields that a reservation system sends about a stay. It has its own names for fields and values. */
export type PmsFields = Record<string, string>

/** A field of a reservation system, or one of its values if `fieldID` is set. */
export interface FieldRow extends Pick<PmsFieldItem, 'externalObjID' | 'objType' | 'syncStatus'> {
  ID: number
  fieldID: number | null
  objID: number | null
  meta: string
}

/** Whether a reservation system is connected to the hotel. If so, the current guests are always known. */
export const hasSystem = (db: Database, quorlID: number) =>
  Boolean(db.get('SELECT 1 FROM apiCustomers WHERE quorlID = ?', quorlID))

const containsAny = (text: string, phrases: string[]) =>
  phrases.some(phrase => text.toLowerCase().includes(phrase.toLowerCase()))

/**
 * Interprets the fields of reservations as the hotel has configured them: as labels of the room, or as notes for the
 * staff.
 */
export function pmsInterpreter(db: Database, quorlID: number) {
  const rows = db.all<FieldRow>(
    `SELECT pmsFields.* FROM apiCustomers JOIN pmsFields ON customerID = apiCustomers.ID
     WHERE quorlID = ? AND syncStatus = '' ORDER BY pmsFields.ID`,
    quorlID,
  )
  const fields = rows.filter(({ fieldID }) => fieldID === null)
  const labels = new Map(
    rows.flatMap(({ fieldID, externalObjID, objID }) =>
      fieldID && objID ? [[`${fieldID} ${externalObjID}`, objID] as const] : [],
    ),
  )
  return {
    labelsOf: (pmsFields: PmsFields): number[] =>
      fields.flatMap(({ ID, objType, externalObjID }) => {
        const label = objType === 'qvLabelField' && labels.get(`${ID} ${pmsFields[externalObjID]}`)
        return label ? [label] : []
      }),
    notesOf: (pmsFields: PmsFields): string[] =>
      fields.flatMap(({ objType, externalObjID, meta }) => {
        const text = pmsFields[externalObjID]
        if (objType !== 'qvNote' || !text) return []
        const { activateFilter, textFilter = [] } = JSON.parse(meta) as NonNullable<PmsFieldItem['meta']>
        return !hasValue(activateFilter) || !textFilter.length || containsAny(text, textFilter) ? [text] : []
      }),
  }
}
