import type { AssetFieldsAnswer } from '../../../api/operations/assets.ts'
import type { CustomField } from '../../../api/tasks/customFields.ts'
import type { Database } from '../../core/data/database.ts'
import { findNode, pathTo } from '../../core/org/trees.ts'
import { fieldsOfDataType } from '../../tasks/customFieldValues.ts'

/** The custom fields that a type defines for its assets. */
export interface TypeFields {
  dataTypeID?: number
  dataTypeName?: string
  /** Whether the type also has the custom fields of its parent type. */
  inheritCustomFields?: boolean
  /** Whether a field is required, by field ID. Overrides the setting of the field itself. */
  required?: Record<string, boolean>
}

export const findType = (db: Database, ID: unknown) => findNode(db, 'assetTypes', ID)

/** Returns a type and its ancestors, beginning with the type itself. */
const ancestorsOf = (db: Database, typeID: number) => pathTo<TypeFields>(db, typeID).reverse()

/** Returns the data type of an asset type: its own, or that of the nearest ancestor that has one. Otherwise 0. */
export const dataTypeOf = (db: Database, typeID: number): number =>
  ancestorsOf(db, typeID).find(({ dataTypeID }) => dataTypeID)?.dataTypeID ?? 0

/** Returns the custom fields for assets of a type. Inherited fields come first. */
export function fieldsOfType(db: Database, typeID: number): AssetFieldsAnswer['customFields'] {
  const typeAndAncestors = ancestorsOf(db, typeID)
  const dataTypeIDs: number[] = []
  for (const { dataTypeID, inheritCustomFields } of typeAndAncestors) {
    // A type without its own data type has the fields of its parent.
    if (!dataTypeID) continue
    dataTypeIDs.unshift(dataTypeID)
    if (!inheritCustomFields) break
  }

  const fields = new Map<number, CustomField>()
  for (const dataTypeID of dataTypeIDs) {
    for (const field of fieldsOfDataType(db, dataTypeID)) fields.set(Number(field.ID), field)
  }
  return [...fields].map(([ID, field]) => {
    // The nearest type that says whether the field is required overrides the field's own setting.
    const decidingType = typeAndAncestors.find(({ required }) => required?.[ID] !== undefined)
    return { ...field, required: decidingType?.required?.[ID] ?? field.isRequired === 'Y' }
  })
}
