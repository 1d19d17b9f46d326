import { sameId } from '@/core/text.ts'
import type { AnyValues } from '@/ui/forms/formFields.ts'
import { firstValues, sentFields } from '@/ui/forms/genericFields.ts'
import type { Id } from '@api/common.ts'
import type { GenericField } from '@api/fields.ts'
import { inheritedValue } from '@api/org/inheritance.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { kindOf } from '../taskKinds.ts'
import { formulateCustomFieldsValues, type CustomFieldInput } from '../types/dataTypes.ts'
import type { SaveContext } from './formRequest.ts'
import type { repairFields } from './repairFields.ts'
import { extraName, type TaskForm } from './taskForm.ts'
import { typePath } from './typeDefaults.ts'

// Additional fields of the task form. Tools define their own. Those of a repair belong to its data type, which follows
// from the category.

/** The data type of a repair. Other entries have none. */
export interface DataType {
  ID?: Id
  /** Undefined until they are loaded. */
  fields?: CustomFieldInput[]
}

/**
 * Returns the ID of a repair's data type. As long as the category stays, an existing repair keeps its data type, even if
 * the category has lost it since.
 */
export function dataTypeOf(path: CategoryTreeNode[], categoryID?: Id | null, repair?: TaskEvent): Id | undefined {
  const typeOfCategory = inheritedValue<Id>(path, 'dataTypeID')
  if (typeOfCategory !== undefined) return typeOfCategory
  const hasSameCategory = sameId(repair?.categoryID ?? 0, categoryID ?? 0)
  return hasSameCategory ? repair?.dataTypeID || undefined : undefined
}

/** Returns the additional fields of an entry. For a repair, there are none until they are loaded. */
export function extraFieldsOf(type: string, quorlID: Id, dataType: DataType): GenericField[] {
  if (type === 'REPAIR') return dataType.fields ?? []
  return kindOf(type, quorlID).tool?.additionalFields ?? []
}

/**
 * Returns the form values of the additional fields. Only new entries get default values: in an existing one, the user may
 * have emptied the field.
 */
export function extraValuesIn(fields: GenericField[], event?: TaskEvent): Partial<TaskForm> {
  const storedValues = event?.additionalFields ?? {}
  const currentFields = fields.map(field => ({
    ...field,
    value: storedValues[field.name] ?? field.value,
    defaultValue: event ? undefined : field.defaultValue,
  }))
  const values = Object.entries(firstValues(currentFields))
  return Object.fromEntries(values.map(([name, value]) => [extraName(name), value]))
}

/** Loads the values of an entry's additional fields. If the fields can't be loaded, the entry is shown without them. */
export async function loadExtraValues(
  event: TaskEvent,
  readFields: ReturnType<typeof repairFields>,
): Promise<Partial<TaskForm>> {
  const { type, quorlID, categoryID } = event
  const dataType: DataType = {}
  if (type === 'REPAIR') {
    const path = typePath(kindOf(type, quorlID).tree, quorlID, categoryID)
    dataType.ID = dataTypeOf(path, categoryID, event)
    if (dataType.ID) dataType.fields = await readFields(dataType.ID, event).catch(() => [])
  }
  return extraValuesIn(extraFieldsOf(type, quorlID, dataType), event)
}

type ExtraRequest = Pick<SaveContext, 'additionalFields' | 'dataTypeID' | 'customFieldsValues'>

/** Converts the additional fields to the format of requests, which differs between tools and repairs. */
export function extrasToRequest(form: TaskForm, type: string, quorlID: Id, dataType: DataType): ExtraRequest {
  const { tool } = kindOf(type, quorlID)
  if (tool) {
    const fields = tool.additionalFields ?? []
    const values: AnyValues = Object.fromEntries(fields.map(({ name }) => [name, form[extraName(name)]]))
    return { additionalFields: sentFields(fields, values) }
  }

  const fields = dataType.fields?.map(field => ({ ...field, value: form[extraName(field.name)] }))
  return { dataTypeID: dataType.ID, customFieldsValues: fields && formulateCustomFieldsValues(fields) }
}
