import { ajax } from '@/core/requests/ajax.ts'
import { isNetworkError } from '@/core/requests/errors.ts'
import type { Id } from '@api/common.ts'
import type { CustomFieldValuesAnswer, DataTypeAnswer } from '@api/tasks/customFields.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { loadCustomFields, type CustomFieldInput } from '../types/dataTypes.ts'

/** Loads the current version of a type: a cached one may lack a new required field, so it is used only offline. */
async function readType(ID: Id): Promise<DataTypeAnswer> {
  const request = ajax(`customField/dataTypeInfo/${ID}`)
  try {
    const info = await request.post<DataTypeAnswer>({})
    request.setStored({}, info)
    return info
  } catch (failure) {
    const stored = isNetworkError(failure) && request.getStored<DataTypeAnswer>({})
    if (stored) return stored
    throw failure
  }
}

async function readFields(dataTypeID: Id, entry: TaskEvent | undefined): Promise<CustomFieldInput[]> {
  const poolID = entry?.customFieldPoolID
  const [info, stored] = await Promise.all([
    readType(dataTypeID),
    poolID
      ? ajax('customField/listCustomFieldValues').post<CustomFieldValuesAnswer>({ quorlID: entry.quorlID, poolID })
      : undefined,
  ])
  return loadCustomFields(info.dataTypeInfo.customFields, stored?.customFieldValuesList)
}

/**
 * Returns a function that loads the custom fields of a repair's type, with the values of an entry. They are cached
 * until the entry is reloaded.
 */
export function repairFields() {
  const cache = new Map<string, Promise<CustomFieldInput[]>>()
  let latest: TaskEvent | undefined
  return (dataTypeID: Id, entry: TaskEvent | undefined): Promise<CustomFieldInput[]> => {
    if (entry !== latest) cache.clear()
    latest = entry
    const fields = cache.get(String(dataTypeID)) ?? readFields(dataTypeID, entry)
    cache.set(String(dataTypeID), fields)
    fields.catch(() => cache.delete(String(dataTypeID)))
    return fields
  }
}
