import { getDateFromText, getDateText, toDate, toSeconds } from '@/core/time/dateTexts.ts'
import { freeTag, type TagInputItem } from '@/core/people/recipients.ts'
import { assetTypes, roomLocations } from '@/core/org/trees.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { needsWholeNumber, type FormEntry, type FormField } from '@/ui/forms/formFields.ts'
import { formFieldOf } from '@/ui/forms/genericFields.ts'
import { formulateCustomFieldsValues, type CustomFieldInput } from '@/tasks/types/dataTypes.ts'
import {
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

const parseNumber = (value: number | string) => (value === '' || value === null ? null : Number(value))

/** Converts "2026-12-31" to Unix seconds. A missing date is empty or "0000-00-00". */
function parseDate(text: string): number | null {
  if (!text || text === '0000-00-00') return null
  const date = getDateFromText(text)
  return date ? toSeconds(date) : null
}

/** Converts an asset to form values. Call this after the trees of locations and types have been loaded. */
export function fromAsset(asset: Asset): AssetForm {
  const locationItem = roomLocations.getFormItem(asset.locationID)
  const locationText = asset.meta.locExtra ? freeTag(asset.meta.locExtra) : undefined
  const typeItem = assetTypes.getFormItem(asset.assetTypeID)
  return {
    name: asset.name,
    description: asset.description,
    supplier: asset.supplier,
    purchaseCost: parseNumber(asset.purchaseCost),
    purchaseDate: parseDate(asset.purchaseDate),
    firstUseDate: parseDate(asset.firstUseDate),
    warrantyEnd: parseDate(asset.warrantyEnd),
    endOfLife: parseDate(asset.endOfLife),
    location: [locationItem, locationText].filter(item => item !== undefined),
    assetStatus: asset.status,
    assetType: typeItem ? [typeItem] : [],
    hasCounterBlock: Boolean(asset.counterType),
    measurementType: asset.measurementType || 'meterReading',
    counterType: asset.counterType || null,
    counterUnit: asset.counterUnit || null,
    counterValue: parseNumber(asset.counterValue),
    counterFactor: parseNumber(asset.counterFactor) || 1,
    decimalCount: asset.decimalCount,
  }
}

/** Form values for an asset that replaces another one, without those that only concern the old one. */
export const asReplacement = (form: AssetForm): AssetForm => ({
  ...form,
  purchaseCost: null,
  purchaseDate: null,
  firstUseDate: null,
  warrantyEnd: null,
  endOfLife: null,
  assetStatus: [],
  counterValue: null,
  counterFactor: null,
})

/** Statuses exclude each other: selecting "Disposed of" deselects "In use", and vice versa. */
export function resolveStatuses(selectedStatuses: string[], previousStatuses: string[]): string[] {
  const addedStatuses = selectedStatuses.filter(status => !previousStatuses.includes(status))
  // Several new statuses at once come from the loaded asset, not from the user: keep them all.
  if (addedStatuses.length !== 1) return selectedStatuses
  const isOutOfUse = outOfUseStatuses.includes(addedStatuses[0]!)
  return selectedStatuses.filter(status => outOfUseStatuses.includes(status) === isOutOfUse)
}

interface SaveTarget {
  /** Only needed for a new asset. */
  quorlID?: Id
  assetID?: Id
  replacedAssetID?: Id
  ticket: string | null
  customFields: CustomFieldInput[]
}

/** Returns a date such as "2026-12-31". */
function formatDate(time: number | null): string | undefined {
  const date = toDate(time)
  return date ? getDateText(date, '', 'YYYY-MM-DD') : undefined
}

export function toRequest(values: AssetForm, { customFields, ...target }: SaveTarget): AssetSaveRequest {
  // The location can be a node of the tree, free text, or both.
  const locationNode = values.location.find(({ type }) => type !== 'tag')
  const locExtra = values.location.find(({ type }) => type === 'tag')?.name
  const hasCounter = values.hasCounterBlock && Boolean(values.counterType)
  const fieldsWithValues = customFields.map(field => ({ ...field, value: values[field.name as `cf_${string}`] }))
  return {
    basicData: {
      name: values.name,
      description: values.description,
      supplier: values.supplier,
      purchaseCost: values.purchaseCost || null,
      measurementType: values.measurementType,
      purchaseDate: formatDate(values.purchaseDate),
      firstUseDate: formatDate(values.firstUseDate),
      warrantyEnd: formatDate(values.warrantyEnd),
      endOfLife: formatDate(values.endOfLife),
      locationID: locationNode?.ID ?? undefined,
      counterType: hasCounter ? values.counterType : null,
      counterUnit: hasCounter ? values.counterUnit : null,
      counterValue: hasCounter ? values.counterValue : null,
      counterFactor: hasCounter ? values.counterFactor || 1 : null,
      decimalCount: hasCounter ? (values.decimalCount ?? 0) : 0,
    },
    status: values.assetStatus,
    assetTypeID: values.assetType[0]!.ID!,
    customFieldsValues: formulateCustomFieldsValues(fieldsWithValues),
    meta: locExtra ? { locExtra } : {},
    ...target,
  }
}

interface FieldContext {
  quorlID: Id
  configuration?: AssetConfiguration
  customFields: CustomFieldInput[]
}

const toOptions = (list: { key: string; label: string }[] = []) => list.map(({ key, label }) => ({ value: key, label }))

/** In required fields, 0 and "no" don't count as filled in. */
function customField(field: CustomFieldInput, quorlID: Id): FormField {
  const base = formFieldOf(field, quorlID) as FormField
  if (field.optional) return base
  const check = (value: unknown) => !value && lang.t('%name is required', 'asset', { '%name': field.label ?? '' })
  return { ...base, required: true, check } as FormField
}

export function assetFields(values: AssetForm, context: FieldContext): FormEntry<AssetForm>[] {
  const { quorlID, configuration, customFields } = context
  const mayEditTypes = () => assetQuorls('administrate').some(({ ID }) => sameId(ID, quorlID))
  const dateField = (name: AssetDate, label: string) => ({ name, label, type: 'date' as const })
  return [
    { name: 'name', type: 'text', required: true, maxlength: 250, label: lang.t('Name', 'asset') },
    {
      name: 'assetType',
      type: 'tree',
      tree: assetTypes,
      quorlID,
      arrange: () => (mayEditTypes() ? assetTypesItem(quorlID) : undefined),
      required: true,
      label: lang.t('Type', 'asset'),
    },
    {
      name: 'assetStatus',
      type: 'choices',
      required: true,
      label: lang.t('Status', 'asset'),
      options: toOptions(configuration?.statuses),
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
    { name: 'purchaseCost', type: 'number', min: 0, label: lang.t('Purchase cost', 'asset') },
    dateField('purchaseDate', lang.t('Purchase date', 'asset')),
    dateField('firstUseDate', lang.t('First use date', 'asset')),
    dateField('warrantyEnd', lang.t('Warranty end', 'asset')),
    dateField('endOfLife', lang.t('End of life', 'asset')),
    { name: 'hasCounterBlock', type: 'flag', label: lang.t('Has a meter', 'asset') },
    ...(values.hasCounterBlock ? meterFields(values, configuration) : []),
  ]
}

function meterFields(values: AssetForm, configuration?: AssetConfiguration): FormField<AssetForm>[] {
  const counterType = configuration?.counterTypes.find(({ key }) => key === values.counterType)
  const units = new Set(counterType?.units)
  // Keep the current unit, even if this type of meter doesn't have it.
  if (values.counterUnit) units.add(values.counterUnit)
  return [
    {
      name: 'measurementType',
      type: 'radio',
      label: lang.t('What should be entered?', 'asset'),
      options: toOptions(configuration?.measurementTypes),
    },
    {
      name: 'counterType',
      type: 'choice',
      required: true,
      label: lang.t('Meter type', 'asset'),
      options: toOptions(configuration?.counterTypes),
    },
    {
      name: 'counterUnit',
      type: 'choice',
      required: true,
      label: lang.t('Meter unit', 'asset'),
      options: [...units].map(unit => ({ value: unit, label: unit })),
    },
    { name: 'counterValue', type: 'number', min: 0, required: true, label: lang.t('First reading', 'asset') },
    { name: 'counterFactor', type: 'number', min: 0, label: lang.t('Conversion factor', 'asset') },
    {
      name: 'decimalCount',
      type: 'number',
      min: 0,
      max: 6,
      check: needsWholeNumber,
      label: lang.t('Number of decimals', 'asset'),
    },
  ]
}
