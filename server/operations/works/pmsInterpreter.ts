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
  const labelFields = fields.filter(({ objType }) => objType === 'qvLabelField')
  const noteFields = fields.filter(({ objType }) => objType === 'qvNote')
  /** The label IDs that represent values of fields, by field ID and value. */
  const labelIDs = new Map<string, number>()
  for (const { fieldID, externalObjID, objID } of rows) {
    if (fieldID && objID) labelIDs.set(`${fieldID} ${externalObjID}`, objID)
  }
  return {
    labelsOf: (pmsFields: PmsFields): number[] =>
      labelFields
        .map(({ ID, externalObjID }) => labelIDs.get(`${ID} ${pmsFields[externalObjID]}`))
        .filter(labelID => labelID !== undefined),
    notesOf: (pmsFields: PmsFields): string[] =>
      noteFields
        .filter(field => isNote(field, pmsFields[field.externalObjID]))
        .map(({ externalObjID }) => pmsFields[externalObjID]!),
  }
}

/** Whether staff should see this text. The hotel can limit a field to texts that contain certain phrases. */
function isNote({ meta }: FieldRow, text?: string): boolean {
  if (!text) return false
  const { activateFilter, textFilter = [] } = JSON.parse(meta) as NonNullable<PmsFieldItem['meta']>
  const isFiltered = hasValue(activateFilter) && textFilter.length > 0
  return !isFiltered || containsAny(text, textFilter)
}
