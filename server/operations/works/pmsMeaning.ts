import { hasValue } from '../../../api/common.ts'
import type { PmsFieldItem } from '../../../api/operations/works/pmsFields.ts'
import type { Database } from '../../core/data/database.ts'

/** What a reservation system sends of a stay: its own fields and values. */
export type PmsFields = Record<string, string>

/** A field, or with a `fieldID` one of its values. */
export interface FieldRow extends Pick<PmsFieldItem, 'externalObjID' | 'objType' | 'syncStatus'> {
  ID: number
  fieldID: number | null
  objID: number | null
  meta: string
}

/** A reservation system tells at any moment who is in the hotel. */
export const hasSystem = (db: Database, quorlID: number) =>
  Boolean(db.get('SELECT 1 FROM apiCustomers WHERE quorlID = ?', quorlID))

const holds = (text: string, words: string[]) => words.some(word => text.toLowerCase().includes(word.toLowerCase()))

/** What the fields of reservations mean in a quorl: labels of the room, or notes for whoever looks after it. */
export function pmsMeaning(db: Database, quorlID: number) {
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
    labelsOf: (sent: PmsFields): number[] =>
      fields.flatMap(({ ID, objType, externalObjID }) => {
        const label = objType === 'qvLabelField' && labels.get(`${ID} ${sent[externalObjID]}`)
        return label ? [label] : []
      }),
    notesOf: (sent: PmsFields): string[] =>
      fields.flatMap(({ objType, externalObjID, meta }) => {
        const text = sent[externalObjID]
        if (objType !== 'qvNote' || !text) return []
        const { activateFilter, textFilter = [] } = JSON.parse(meta) as NonNullable<PmsFieldItem['meta']>
        return !hasValue(activateFilter) || !textFilter.length || holds(text, textFilter) ? [text] : []
      }),
  }
}
