import { ajax } from '@/core/requests/ajax.ts'
import { isOffline } from '@/core/requests/refusal.ts'
import type { Id } from '@api/common.ts'
import type { CustomFieldValuesAnswer, DataTypeAnswer } from '@api/tasks/customFields.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { loadCustomFields, type CustomFieldInput } from '../types/dataTypes.ts'

/** As it is now: the device may know it without a field that has to be filled by now. That does where there is no network. */
async function readType(ID: Id): Promise<DataTypeAnswer> {
  const request = ajax(`customField/dataTypeInfo/${ID}`)
  try {
    const info = await request.post<DataTypeAnswer>({})
    request.setStored({}, info)
    return info
  } catch (failure) {
    const stored = isOffline(failure) && request.getStored<DataTypeAnswer>({})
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

/** The fields that the type of a repair brings, with what an entry holds in them: read once for each reading of the entry. */
export function repairFields() {
  const found = new Map<string, Promise<CustomFieldInput[]>>()
  let latest: TaskEvent | undefined
  return (dataTypeID: Id, entry: TaskEvent | undefined): Promise<CustomFieldInput[]> => {
    if (entry !== latest) found.clear()
    latest = entry
    const known = found.get(String(dataTypeID)) ?? readFields(dataTypeID, entry)
    found.set(String(dataTypeID), known)
    known.catch(() => found.delete(String(dataTypeID)))
    return known
  }
}
