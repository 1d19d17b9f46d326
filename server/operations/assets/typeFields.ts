import type { AssetFieldsAnswer } from '../../../api/operations/assets.ts'
import type { CustomField } from '../../../api/tasks/customFields.ts'
import type { Database } from '../../core/data/database.ts'
import { findNode, pathTo } from '../../core/house/trees.ts'
import { fieldsOfDataType } from '../../tasks/fieldRows.ts'

/** What a type says of the fields of its assets. */
export interface TypeFields {
  dataTypeID?: number
  dataTypeName?: string
  /** Its own come on top of those of the type above. */
  inheritCustomFields?: boolean
  /** Where it differs from what the field itself says, by the field's id. */
  required?: Record<string, boolean>
}

export const findType = (db: Database, ID: unknown) => findNode(db, 'assetTypes', ID)

/** A type and all above it, itself first. */
const wayUp = (db: Database, typeID: number) => pathTo<TypeFields>(db, typeID).reverse()

/** The data type that holds for a type: its own, or that of the nearest type above that has one. */
export const dataTypeOf = (db: Database, typeID: number): number =>
  wayUp(db, typeID).find(({ dataTypeID }) => dataTypeID)?.dataTypeID ?? 0

/** The fields that the assets of a type carry, those of the types above first where it takes them over. */
export function fieldsOfType(db: Database, typeID: number): AssetFieldsAnswer['customFields'] {
  const way = wayUp(db, typeID)
  const fields = new Map<number, CustomField>()
  const owners = way.filter(({ dataTypeID }) => dataTypeID)
  const last = owners.findIndex(({ inheritCustomFields }) => !inheritCustomFields)
  for (const { dataTypeID } of owners.slice(0, last < 0 ? undefined : last + 1).reverse()) {
    for (const field of fieldsOfDataType(db, dataTypeID!)) fields.set(Number(field.ID), field)
  }
  const said = (ID: number) => way.map(({ required }) => required?.[ID]).find(one => one !== undefined)
  return [...fields].map(([ID, field]) => ({ ...field, required: said(ID) ?? field.isRequired === 'Y' }))
}
