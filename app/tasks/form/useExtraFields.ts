import type { Id } from '@api/common.ts'
import { inheritedRecord } from '@api/org/inheritance.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'
import { computed, watch, type Ref } from 'vue'
import { dataTypeOf, extraValuesIn, type DataType } from './extraFields.ts'
import type { TaskFormApi } from './useTaskForm.ts'

/**
 * Loads the additional fields of a tool, or of a repair's type, with the values of the entry. In a new entry, they have
 * the default values of the selected category.
 */
export function useExtraFields(task: TaskFormApi, path: Readonly<Ref<CategoryTreeNode[]>>) {
  const { form, type, entry, dataType, readFields, extras } = task

  async function load(ID: Id | undefined) {
    const requestedType: DataType = { ID }
    dataType.value = requestedType
    const fields = ID ? await readFields(ID, entry.value) : []
    // Ignore the response if the user has selected another type meanwhile.
    if (dataType.value === requestedType) dataType.value = { ID, fields }
  }

  /** Whether this is a repair whose categories are loaded. Only repairs have data types. */
  const canHaveDataType = () => type.value === 'REPAIR' && path.value.length > 0
  const selectedDataType = () => dataTypeOf(path.value, form.values.category[0]?.ID, entry.value)

  watch(
    () => [canHaveDataType(), selectedDataType(), entry.value?.customFieldPoolID].join(),
    () => {
      if (!canHaveDataType()) return
      // Errors are ignored: the entry can be saved without these fields.
      form.addPending(load(selectedDataType())).catch(() => undefined)
    },
    { immediate: true },
  )
  const fieldsWithDefaults = computed(() => {
    const defaults = inheritedRecord(path.value, 'additionalFields')
    return extras.value.map(field => ({ ...field, defaultValue: defaults[field.name] ?? field.defaultValue }))
  })
  watch([fieldsWithDefaults, entry] as const, ([fields, event]) => form.fill(extraValuesIn(fields, event)), {
    immediate: true,
  })
}
