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
  /** The label that it brings; 0 for none. */
  labelID: number
}

/** What the form of a field holds. */
export interface FieldChoice {
  objType: PmsType
  isImported: boolean
  activateFilter: boolean
  textFilter: TagInputItem[]
  /** By the ids of its values. */
  values: Record<string, ValueChoice>
}

const isImported = ({ syncStatus }: { syncStatus: SyncStatus }) => syncStatus !== 'noImport'
const statusOf = (isOn: boolean): SyncStatus => (isOn ? '' : 'noImport')

export const choiceOf = (item: PmsFieldItem): FieldChoice => ({
  objType: item.objType,
  isImported: isImported(item),
  activateFilter: hasValue(item.meta?.activateFilter),
  textFilter: (item.meta?.textFilter ?? []).map(freeTag),
  values: Object.fromEntries(
    item.labels.map(one => [one.ID, { isImported: isImported(one), labelID: Number(one.objID ?? 0) }]),
  ),
})

/** The updates that a saved field sends: itself, then its values. A value keeps its label unless somebody chose another. */
export function changesOf(item: PmsFieldItem, choice: FieldChoice): PmsFieldChange[] {
  const { objType, activateFilter } = choice
  const textFilter = choice.textFilter.map(({ name }) => name)
  const { labels, ...field } = item
  const change = (ID: Id, pmsField: PmsFieldChange['pmsField']) => ({ ID, pmsField })
  const before = choiceOf(item).values
  const values = labels.flatMap((value): PmsLabelLink[] => {
    const now = choice.values[value.ID]!
    // A note has no labels.
    const syncStatus = statusOf(now.isImported && objType !== 'qvNote')
    const isSame = now.labelID === before[value.ID]!.labelID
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
