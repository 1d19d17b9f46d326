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

/** The data type of an asset type: its own, or that of the nearest ancestor that has one. */
export const dataTypeOf = (db: Database, typeID: number): number =>
  ancestorsOf(db, typeID).find(({ dataTypeID }) => dataTypeID)?.dataTypeID ?? 0

/** Returns the custom fields for assets of a type. Inherited fields come first. */
export function fieldsOfType(db: Database, typeID: number): AssetFieldsAnswer['customFields'] {
  const ancestors = ancestorsOf(db, typeID)
  const fields = new Map<number, CustomField>()
  const typesWithFields = ancestors.filter(({ dataTypeID }) => dataTypeID)
  const lastInherited = typesWithFields.findIndex(({ inheritCustomFields }) => !inheritCustomFields)
  for (const { dataTypeID } of typesWithFields.slice(0, lastInherited < 0 ? undefined : lastInherited + 1).reverse()) {
    for (const field of fieldsOfDataType(db, dataTypeID!)) fields.set(Number(field.ID), field)
  }
  const overrideOf = (ID: number) =>
    ancestors.map(({ required }) => required?.[ID]).find(isRequired => isRequired !== undefined)
  return [...fields].map(([ID, field]) => ({ ...field, required: overrideOf(ID) ?? field.isRequired === 'Y' }))
}
