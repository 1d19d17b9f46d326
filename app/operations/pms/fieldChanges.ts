import { freeTag, type TagInputItem } from '@/core/people/recipients.ts'
import { hasValue, type Id } from '@api/common.ts'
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
const statusOf = (isOn: boolean): SyncStatus => (isOn ? '' : 'noImport')

export const formValuesOf = (item: PmsFieldItem): FieldValues => ({
  objType: item.objType,
  isImported: isImported(item),
  activateFilter: hasValue(item.meta?.activateFilter),
  textFilter: (item.meta?.textFilter ?? []).map(freeTag),
  values: Object.fromEntries(
    item.labels.map(one => [one.ID, { isImported: isImported(one), labelID: Number(one.objID ?? 0) }]),
  ),
})

/**
 * Returns the changes to a field and then to its values. A value keeps its label unless the user selected another one.
 */
export function changesOf(item: PmsFieldItem, choice: FieldValues): PmsFieldChange[] {
  const { objType, activateFilter } = choice
  const textFilter = choice.textFilter.map(({ name }) => name)
  const { labels, ...field } = item
  const change = (ID: Id, pmsField: PmsFieldChange['pmsField']) => ({ ID, pmsField })
  const storedValues = formValuesOf(item).values
  const values = labels.flatMap((value): PmsLabelLink[] => {
    const now = choice.values[value.ID]!
    // A field that is imported as a note has no labels.
    const syncStatus = statusOf(now.isImported && objType !== 'qvNote')
    const isSame = now.labelID === storedValues[value.ID]!.labelID
    if (isSame && syncStatus === value.syncStatus && objType !== 'qvNote') return []
    return [{ ...value, syncStatus, objID: isSame ? value.objID : now.labelID || null }]
  })
  return [
    change(item.ID, {
      ...field,
      objType,
      syncStatus: statusOf(choice.isImported),
      meta: { activateFilter, textFilter },
    }),
    ...values.map(value => change(value.ID, value)),
  ]
}
