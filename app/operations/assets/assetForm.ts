import { getDateFromText, getDateText, toDate, toSeconds } from '@/core/time/dateTexts.ts'
import { freeTag, type TagInputItem } from '@/core/people/recipients.ts'
import { assetTypes, roomLocations } from '@/core/org/trees.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { FormEntry, FormField } from '@/ui/forms/formFields.ts'
import { formFieldOf } from '@/ui/forms/genericFields.ts'
import { formulateCustomFieldsValues, type CustomFieldInput } from '@/tasks/types/dataTypes.ts'
import {
  assetDates,
  outOfUseStatuses,
  type Asset,
  type AssetConfiguration,
  type AssetDate,
  type AssetSaveRequest,
  type MeasurementType,
} from '@api/operations/assets.ts'
import type { Id } from '@api/common.ts'
import { assetTypesItem } from './assetTypesItem.ts'
import { assetQuorls } from './assets.ts'

export interface AssetForm extends Record<AssetDate, number | null> {
  name: string
  description: string
  supplier: string
  purchaseCost: number | null
  /** A node of the location tree, optionally followed by free text. */
  location: TagInputItem[]
  assetStatus: string[]
  assetType: TagInputItem[]
  hasCounterBlock: boolean
  measurementType: MeasurementType
  counterType: string | null
  counterUnit: string | null
  counterValue: number | null
  counterFactor: number | null
  decimalCount: number | null
  /** Values of the custom fields that the type has. */
  [customField: `cf_${string}`]: unknown
}

export const newAssetForm = (): AssetForm => ({
  name: '',
  description: '',
  supplier: '',
  purchaseCost: null,
  purchaseDate: null,
  firstUseDate: null,
  warrantyEnd: null,
  endOfLife: null,
  location: [],
  assetStatus: [],
  assetType: [],
  hasCounterBlock: false,
  measurementType: 'meterReading',
  counterType: null,
  counterUnit: null,
  counterValue: null,
  counterFactor: 1,
  decimalCount: 0,
})

const numberOf = (value: number | string) => (value === '' || value === null ? null : Number(value))

function dayOf(text: string): number | null {
  const day = text && text !== '0000-00-00' ? getDateFromText(text) : false
  return day ? toSeconds(day) : null
}

const asList = (item: TagInputItem | undefined) => (item ? [item] : [])

/** Converts an asset to form values. Call this after the trees of locations and types have been loaded. */
export const fromAsset = (asset: Asset): AssetForm => ({
  ...newAssetForm(),
  name: asset.name,
  description: asset.description,
  supplier: asset.supplier,
  purchaseCost: numberOf(asset.purchaseCost),
  ...(Object.fromEntries(assetDates.map(one => [one, dayOf(asset[one])])) as Record<AssetDate, number | null>),
  location: [
    ...asList(roomLocations.getFormItem(asset.locationID)),
    ...(asset.meta.locExtra ? [freeTag(asset.meta.locExtra)] : []),
  ],
  assetStatus: asset.status,
  assetType: asList(assetTypes.getFormItem(asset.assetTypeID)),
  hasCounterBlock: Boolean(asset.counterType),
  measurementType: asset.measurementType || 'meterReading',
  counterType: asset.counterType || null,
  counterUnit: asset.counterUnit || null,
  counterValue: numberOf(asset.counterValue),
  counterFactor: numberOf(asset.counterFactor) || 1,
  decimalCount: asset.decimalCount,
})

/** Form values for an asset that replaces another one, without those that only concern the old one. */
export const asReplacement = (form: AssetForm): AssetForm => ({
  ...form,
  ...(Object.fromEntries(assetDates.map(one => [one, null])) as Record<AssetDate, null>),
  purchaseCost: null,
  assetStatus: [],
  counterValue: null,
  counterFactor: null,
})

/** Statuses exclude each other: selecting "Disposed of" deselects "In use", and vice versa. */
export function resolveStatuses(chosen: string[], before: string[]): string[] {
  const [added, ...others] = chosen.filter(one => !before.includes(one))
  // Several new statuses at once come from the loaded asset, not from the user: keep them all.
  if (!added || others.length) return chosen
  return chosen.filter(one => outOfUseStatuses.includes(one) === outOfUseStatuses.includes(added))
}

interface SaveTarget {
  /** Only needed for a new asset. */
  quorlID?: Id
  assetID?: Id
  replacedAssetID?: Id
  ticket: string | null
  customFields: CustomFieldInput[]
}

export function toRequest(values: AssetForm, { customFields, ...target }: SaveTarget): AssetSaveRequest {
  const location = values.location.find(({ type }) => type !== 'tag')
  const locExtra = values.location.find(({ type }) => type === 'tag')?.name
  const days = assetDates.flatMap(one => {
    const day = toDate(values[one])
    return day ? [[one, getDateText(day, '', 'YYYY-MM-DD')]] : []
  })
  const hasCounter = values.hasCounterBlock && Boolean(values.counterType)
  return {
    basicData: {
      name: values.name,
      description: values.description,
      supplier: values.supplier,
      purchaseCost: values.purchaseCost || null,
      measurementType: values.measurementType,
      ...Object.fromEntries(days),
      ...(location && { locationID: location.ID! }),
      counterType: hasCounter ? values.counterType : null,
      counterUnit: hasCounter ? values.counterUnit : null,
      counterValue: hasCounter ? values.counterValue : null,
      counterFactor: hasCounter ? values.counterFactor || 1 : null,
      decimalCount: hasCounter ? (values.decimalCount ?? 0) : 0,
    },
    status: values.assetStatus,
    assetTypeID: values.assetType[0]!.ID!,
    customFieldsValues: formulateCustomFieldsValues(
      customFields.map(field => ({ ...field, value: values[field.name as `cf_${string}`] })),
    ),
    meta: locExtra ? { locExtra } : {},
    ...target,
  }
}

interface FieldContext {
  quorlID: Id
  configuration?: AssetConfiguration
  customFields: CustomFieldInput[]
}

const labelled = (list: { key: string; label: string }[] = []) => list.map(({ key, label }) => ({ value: key, label }))

/** In required fields, 0 and "no" don't count as filled in. */
function customField(field: CustomFieldInput, quorlID: Id): FormField {
  const base = formFieldOf(field, quorlID) as FormField
  if (field.optional) return base
  const check = (value: unknown) => !value && lang.t('%name is required', 'asset', { '%name': field.label ?? '' })
  return { ...base, required: true, check } as FormField
}

export function assetFields(values: AssetForm, context: FieldContext): FormEntry<AssetForm>[] {
  const { quorlID, configuration, customFields } = context
  const mayArrange = () => assetQuorls('administrate').some(({ ID }) => sameId(ID, quorlID))
  const counter = configuration?.counterTypes.find(({ key }) => key === values.counterType)
  const units = [...new Set([...(counter?.units ?? []), ...(values.counterUnit ? [values.counterUnit] : [])])]
  const date = (name: AssetDate, label: string) => ({ name, label, type: 'date' as const })
  const number = { type: 'number' as const, min: 0 }
  return [
    { name: 'name', type: 'text', required: true, maxlength: 250, label: lang.t('Name', 'asset') },
    {
      name: 'assetType',
      type: 'tree',
      tree: assetTypes,
      quorlID,
      arrange: () => (mayArrange() ? assetTypesItem(quorlID) : undefined),
      required: true,
      label: lang.t('Type', 'asset'),
    },
    {
      name: 'assetStatus',
      type: 'choices',
      required: true,
      label: lang.t('Status', 'asset'),
      options: labelled(configuration?.statuses),
    },
    {
      name: 'location',
      type: 'tree',
      tree: roomLocations,
      quorlID,
      max: 2,
      freetext: true,
      label: lang.t('Location', 'asset'),
    },
    { name: 'description', type: 'longText', maxlength: 10_000, label: lang.t('Description', 'asset') },
    ...(customFields.map(field => customField(field, quorlID)) as FormField<AssetForm>[]),
    { name: 'supplier', type: 'text', maxlength: 250, label: lang.t('Supplier', 'asset') },
    { ...number, name: 'purchaseCost', label: lang.t('Purchase cost', 'asset') },
    date('purchaseDate', lang.t('Purchase date', 'asset')),
    date('firstUseDate', lang.t('First use date', 'asset')),
    date('warrantyEnd', lang.t('Warranty end', 'asset')),
    date('endOfLife', lang.t('End of life', 'asset')),
    { name: 'hasCounterBlock', type: 'flag', label: lang.t('Has a meter', 'asset') },
    ...(values.hasCounterBlock
      ? ([
          {
            name: 'measurementType',
            type: 'radio',
            label: lang.t('What is entered?', 'asset'),
            options: labelled(configuration?.measurementTypes),
          },
          {
            name: 'counterType',
            type: 'choice',
            required: true,
            label: lang.t('Type of meter', 'asset'),
            options: labelled(configuration?.counterTypes),
          },
          {
            name: 'counterUnit',
            type: 'choice',
            required: true,
            label: lang.t('Unit of the meter', 'asset'),
            options: units.map(value => ({ value, label: value })),
          },
          { ...number, name: 'counterValue', required: true, label: lang.t('First reading', 'asset') },
          { ...number, name: 'counterFactor', label: lang.t('Conversion factor', 'asset') },
          { ...number, name: 'decimalCount', max: 6, label: lang.t('Number of decimals', 'asset') },
        ] satisfies FormField<AssetForm>[])
      : []),
  ]
}
