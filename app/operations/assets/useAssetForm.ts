import { assetTypes, roomLocations } from '@/core/org/trees.ts'
import { router } from '@/core/pages/router.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { sameId } from '@/core/text.ts'
import { useEntryForm } from '@/entries/form/useEntryForm.ts'
import { lang } from '@/i18n/lang.ts'
import { loadCustomFields, type CustomFieldInput } from '@/tasks/types/dataTypes.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import { firstValues } from '@/ui/forms/genericFields.ts'
import type { Asset, AssetAnswer, AssetDetails, AssetFieldsAnswer, AssetSaveAnswer } from '@api/operations/assets.ts'
import { hasValue, type Id } from '@api/common.ts'
import { shallowRef, watch } from 'vue'
import {
  asReplacement,
  assetFields,
  resolveStatuses,
  fromAsset,
  newAssetForm,
  toRequest,
  type AssetForm,
} from './assetForm.ts'
import { assetConfiguration } from './assets.ts'

/** Form that creates, edits, copies or replaces an asset. */
export function useAssetForm() {
  // Only the path counts here: in the query, `copy` is the key of a local draft.
  const { assetID, copy, replace } = router.currentRoute.value.params as Partial<Record<string, string>>
  const [isCopy, isReplacement] = [hasValue(copy), hasValue(replace)]
  const customFields = shallowRef<CustomFieldInput[]>([])
  /** Custom fields, cached by the ID of their asset type. */
  const fieldsByType = new Map<string, Promise<AssetFieldsAnswer>>()
  async function fieldsOf(typeID: Id | undefined, one: Partial<AssetDetails> = {}): Promise<CustomFieldInput[]> {
    if (!typeID) return []
    const key = String(typeID)
    const request = fieldsByType.get(key) ?? ajax(`assetTypes/${typeID}/customFields/`).get<AssetFieldsAnswer>()
    fieldsByType.set(key, request)
    request.catch(() => fieldsByType.delete(key))
    return loadCustomFields((await request).customFields, one.customFieldValuesList)
  }

  const asset = useEntryForm<AssetForm, Asset & Partial<AssetDetails>, AssetAnswer & Partial<AssetSaveAnswer>>({
    word: () => 'asset',
    lockedAs: 'asset',
    filesPath: 'assetManagement/attachment',
    titles: () => [
      isCopy
        ? lang.t('Copy asset', 'asset')
        : isReplacement
          ? lang.t('Replace asset', 'asset')
          : lang.t('New asset', 'asset'),
      lang.t('Edit asset', 'asset'),
    ],
    hasNoRecipients: true,
    ...(isCopy || isReplacement ? { copied: assetID } : { changed: assetID }),
    empty: newAssetForm(),
    fields: (values, { quorlID }) =>
      assetFields(values, {
        quorlID: quorlID.value,
        configuration: assetConfiguration.value,
        customFields: customFields.value,
      }),

    loadRequired: () => Promise.all([assetTypes.ready(), roomLocations.ready(), assetConfiguration.ready()]),
    read: assetID => ajax('assetManagement/detail').post<AssetAnswer>({ assetID }),
    entryIn({ assets, asset = assets! }) {
      const { attachementPool, attachements = [] } = assets ?? {}
      // The files of the old asset don't apply to its replacement.
      const files =
        attachementPool && !isReplacement
          ? { attachementPoolID: attachementPool.ID, attachements }
          : { attachementPoolID: 0, attachements: [] }
      return { entry: asset, files }
    },
    async valuesOf(entry) {
      const { assetTypeID, locationID } = entry
      await Promise.allSettled([assetTypes.readyWith(assetTypeID), roomLocations.readyWith(locationID)])
      const values = fromAsset(entry)
      if (isReplacement) return asReplacement(values)
      const fields = await fieldsOf(assetTypeID, entry).catch(() => [])
      return { ...values, ...(firstValues(fields) as Partial<AssetForm>) }
    },
    topics: values => [{ leads: ['assetType'], rest: Object.keys(values).filter(name => name.startsWith('cf_')) }],
    editUrl: ({ ID }) => `/assets/edit/${ID}`,
    request: (values, { quorlID, changed, ticket }, { entry }) => ({
      path: 'assetManagement/save',
      body: toRequest(values, {
        ...(changed ? { assetID: changed } : { quorlID }),
        ...(isReplacement && { replacedAssetID: entry.value!.ID }),
        ticket,
        customFields: customFields.value,
      }),
    }),
  })

  const { form, entry } = asset
  watch(
    () => form.values.assetStatus,
    (chosen, before) => (form.values.assetStatus = resolveStatuses(chosen, before)),
  )
  let latestRequest = 0
  async function loadFields(typeID: Id | undefined) {
    const requestNumber = ++latestRequest
    const fields = await fieldsOf(typeID, entry.value)
    if (requestNumber !== latestRequest) return
    form.fill(firstValues(fields) as Partial<AssetForm>)
    customFields.value = fields
  }
  watch(
    () => [form.values.assetType[0]?.ID ?? undefined, entry.value] as const,
    ([typeID, one], [former, before]) =>
      (sameId(typeID, former) && one === before) ||
      void form.addPending(loadFields(typeID)).catch(errorHandler.errorMessage),
  )
  return { ...asset, customFields }
}
