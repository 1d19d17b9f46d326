import { sameId } from '@/core/text.ts'
import { inherited } from '@api/house/inheritance.ts'
import type { Id } from '@api/common.ts'
import type { CategoryTreeNode } from '@api/house/trees.ts'
import { watch, type Ref } from 'vue'
import type { TaskFormApi } from './useTaskForm.ts'

/** What a tool, or the type of a repair, wants to know besides: the fields, and what the entry holds in them. */
export function useExtraFields(task: TaskFormApi, path: Readonly<Ref<CategoryTreeNode[]>>) {
  const { form, type, entry, dataTypeID, customFields, readFields, extras, extraValuesIn } = task
  let latest = 0

  async function load(ID: Id | undefined) {
    const own = ++latest
    dataTypeID.value = ID
    customFields.value = undefined
    const fields = ID ? await readFields(ID, entry.value) : []
    if (own === latest) customFields.value = fields
  }
  const isKnown = () => type.value === 'REPAIR' && path.value.length > 0
  const isFiledAsBefore = () => sameId(entry.value?.categoryID ?? 0, form.values.category[0]?.ID ?? 0)
  /** The type may have lost its fields since, or have been deleted: what an entry holds stays with it. */
  const wanted = () =>
    inherited<Id>(path.value, 'dataTypeID') ?? ((isFiledAsBefore() && entry.value?.dataTypeID) || undefined)
  watch(
    () => [isKnown(), wanted(), entry.value?.customFieldPoolID].join(),
    // An entry goes without them rather than not being written.
    () => isKnown() && void form.awaits(load(wanted())).catch(() => undefined),
    { immediate: true },
  )
  watch([extras, entry] as const, ([fields, event]) => form.fill(extraValuesIn(fields, event)), { immediate: true })
}
