import { freeTag, type TagInputItem } from '@/core/people/recipients.ts'
import { hasValue } from '@api/common.ts'
import type {
  PmsFieldChange,
  PmsFieldItem,
  PmsLabelLink,
  PmsType,
  SyncStatus,
} from '@api/operations/works/pmsFields.ts'

export interface ValueChoice {
  isImported: boolean
  /** Label that the value adds to a room; 0 for none. */
  labelID: number
}

/** Form values for a field of the reservation system. */
export interface FieldValues {
  objType: PmsType
  isImported: boolean
  activateFilter: boolean
  textFilter: TagInputItem[]
  /** The settings of the field's values, by value ID. */
  values: Record<string, ValueChoice>
}

const isImported = ({ syncStatus }: { syncStatus: SyncStatus }) => syncStatus !== 'noImport'
const toSyncStatus = (isIncluded: boolean): SyncStatus => (isIncluded ? '' : 'noImport')

const valueChoiceOf = (value: PmsLabelLink): ValueChoice => ({
  isImported: isImported(value),
  labelID: Number(value.objID ?? 0),
})

export const formValuesOf = (item: PmsFieldItem): FieldValues => ({
  objType: item.objType,
  isImported: isImported(item),
  activateFilter: hasValue(item.meta?.activateFilter),
  textFilter: (item.meta?.textFilter ?? []).map(freeTag),
  values: Object.fromEntries(item.labels.map(value => [value.ID, valueChoiceOf(value)])),
})

/** Returns the changes to a field and then to its values. */
export function changesOf(item: PmsFieldItem, formValues: FieldValues): PmsFieldChange[] {
  const { objType, activateFilter } = formValues
  const textFilter = formValues.textFilter.map(({ name }) => name)
  const { labels, ...field } = item
  const changedField = {
    ...field,
    objType,
    syncStatus: toSyncStatus(formValues.isImported),
    meta: { activateFilter, textFilter },
  }
  const changes: PmsFieldChange[] = [{ ID: item.ID, pmsField: changedField }]
  for (const value of labels) {
    const changedValue = changedValueOf(value, formValues.values[value.ID]!, objType)
    if (changedValue) changes.push({ ID: value.ID, pmsField: changedValue })
  }
  return changes
}

/** Returns undefined if nothing has changed. A value keeps its label unless the user selected another one. */
function changedValueOf(value: PmsLabelLink, choice: ValueChoice, objType: PmsType): PmsLabelLink | undefined {
  const hasSameLabel = choice.labelID === valueChoiceOf(value).labelID
  const objID = hasSameLabel ? value.objID : choice.labelID || null
  // A field that is imported as a note has no labels.
  if (objType === 'qvNote') return { ...value, syncStatus: toSyncStatus(false), objID }
  const syncStatus = toSyncStatus(choice.isImported)
  if (hasSameLabel && syncStatus === value.syncStatus) return undefined
  return { ...value, syncStatus, objID }
}
