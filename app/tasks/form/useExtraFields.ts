import { ajax } from '@/core/requests/ajax.ts'
import { isOffline } from '@/core/requests/refusal.ts'
import { firstValues } from '@/ui/inputs/genericFields.ts'
import type { Id } from '@api/common.ts'
import type { CustomFieldValuesAnswer, DataTypeAnswer } from '@api/customFields.ts'
import { inherited } from '@api/inheritance.ts'
import type { CategoryTreeNode } from '@api/trees.ts'
import { watch, type Ref } from 'vue'
import { loadCustomFields } from '../types/dataTypes.ts'
import { extraName } from './taskForm.ts'
import type { TaskFormApi } from './useTaskForm.ts'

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

/** What a tool, or the type of a repair, wants to know besides: the fields, and what the entry holds in them. */
export function useExtraFields(task: TaskFormApi, path: Readonly<Ref<CategoryTreeNode[]>>) {
  const { form, type, quorlID, entry, dataTypeID, customFields, extras } = task
  let latest = 0

  async function load(ID: Id | undefined) {
    const own = ++latest
    dataTypeID.value = ID
    customFields.value = undefined
    const poolID = entry.value?.customFieldPoolID
    const [info, stored] = await Promise.all([
      ID ? readType(ID) : undefined,
      ID && poolID
        ? ajax('customField/listCustomFieldValues').post<CustomFieldValuesAnswer>({ quorlID: quorlID.value, poolID })
        : undefined,
    ])
    if (own !== latest) return
    customFields.value = loadCustomFields(info?.dataTypeInfo.customFields ?? [], stored?.customFieldValuesList)
  }
  const isKnown = () => type.value === 'REPAIR' && path.value.length > 0
  const wanted = () => inherited<Id>(path.value, 'dataTypeID')
  watch(
    () => [isKnown(), wanted(), entry.value?.customFieldPoolID].join(),
    // An entry goes without them rather than not being written.
    () => isKnown() && void task.follow(load(wanted())).catch(() => undefined),
    { immediate: true },
  )

  watch(
    [extras, entry] as const,
    ([fields, event]) => {
      const stored = event?.additionalFields ?? {}
      const values = firstValues(fields.map(field => ({ ...field, value: stored[field.name] ?? field.value })))
      form.fill(Object.fromEntries(Object.entries(values).map(([name, value]) => [extraName(name), value])))
    },
    { immediate: true },
  )
}
