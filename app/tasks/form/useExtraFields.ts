import { sameId } from '@/core/text.ts'
import { inheritedValue } from '@api/org/inheritance.ts'
import type { Id } from '@api/common.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'
import { watch, type Ref } from 'vue'
import { extraValuesIn, type TaskFormApi } from './useTaskForm.ts'

/** Loads the additional fields of a tool, or of a repair's type, with the values of the entry. */
export function useExtraFields(task: TaskFormApi, path: Readonly<Ref<CategoryTreeNode[]>>) {
  const { form, type, entry, dataTypeID, customFields, readFields, extras } = task
  let requestCount = 0

  async function load(ID: Id | undefined) {
    const requestNumber = ++requestCount
    dataTypeID.value = ID
    customFields.value = undefined
    const fields = ID ? await readFields(ID, entry.value) : []
    // Ignore the response if the user has selected another type meanwhile.
    if (requestNumber === requestCount) customFields.value = fields
  }

  /** Whether this is a repair whose categories are loaded. Only repairs have data types. */
  const canHaveDataType = () => type.value === 'REPAIR' && path.value.length > 0

  /**
   * Returns the ID of the entry's data type, which decides what custom fields it has. As long as the category stays,
   * the entry keeps its data type, even if the category has lost it since.
   */
  function currentDataType(): Id | undefined {
    const typeOfCategory = inheritedValue<Id>(path.value, 'dataTypeID')
    if (typeOfCategory !== undefined) return typeOfCategory
    const hasSameCategory = sameId(entry.value?.categoryID ?? 0, form.values.category[0]?.ID ?? 0)
    return hasSameCategory ? entry.value?.dataTypeID || undefined : undefined
  }

  watch(
    () => [canHaveDataType(), currentDataType(), entry.value?.customFieldPoolID].join(),
    () => {
      if (!canHaveDataType()) return
      // Errors are ignored: the entry can be saved without these fields.
      form.addPending(load(currentDataType())).catch(() => undefined)
    },
    { immediate: true },
  )
  watch([extras, entry] as const, ([fields, event]) => form.fill(extraValuesIn(fields, event)), { immediate: true })
}
