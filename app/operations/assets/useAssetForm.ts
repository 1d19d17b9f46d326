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

/** Returns a function that loads the custom fields of an asset type, with their values. Requests each type once. */
function customFieldLoader() {
  const requests = new Map<string, Promise<AssetFieldsAnswer>>()
  return async (typeID: Id | undefined, asset: Partial<AssetDetails> = {}): Promise<CustomFieldInput[]> => {
    if (!typeID) return []
    const key = String(typeID)
    const request = requests.get(key) ?? ajax(`assetTypes/${typeID}/customFields/`).get<AssetFieldsAnswer>()
    requests.set(key, request)
    // Request the fields again after an error.
    request.catch(() => requests.delete(key))
    const answer = await request
    return loadCustomFields(answer.customFields, asset.customFieldValuesList)
  }
}

/** Form that creates, edits, copies or replaces an asset. */
export function useAssetForm() {
  // Only the path counts here: in the query, `copy` is the key of a local draft.
  const { assetID, copy, replace } = router.currentRoute.value.params as Partial<Record<string, string>>
  const isCopy = hasValue(copy)
  const isReplacement = hasValue(replace)
  const isBasedOnOther = isCopy || isReplacement
  const customFields = shallowRef<CustomFieldInput[]>([])
  const loadFieldsOf = customFieldLoader()

  function titleOfNewAsset(): string {
    if (isCopy) return lang.t('Copy asset', 'asset')
    if (isReplacement) return lang.t('Replace asset', 'asset')
    return lang.t('New asset', 'asset')
  }

  const asset = useEntryForm<AssetForm, Asset & Partial<AssetDetails>, AssetAnswer & Partial<AssetSaveAnswer>>({
    word: () => 'asset',
    lockedAs: 'asset',
    filesPath: 'assetManagement/attachment',
    titles: () => [titleOfNewAsset(), lang.t('Edit asset', 'asset')],
    hasNoRecipients: true,
    copied: isBasedOnOther ? assetID : undefined,
    changed: isBasedOnOther ? undefined : assetID,
    empty: newAssetForm(),
    fields: (values, { quorlID }) =>
      assetFields(values, {
        quorlID: quorlID.value,
        configuration: assetConfiguration.value,
        customFields: customFields.value,
      }),

    loadRequired: () => Promise.all([assetTypes.ready(), roomLocations.ready(), assetConfiguration.ready()]),
    read: assetID => ajax('assetManagement/detail').post<AssetAnswer>({ assetID }),
    // The response to saving contains `asset`, the one to loading `assets`, which includes the files.
    entryIn({ asset, assets: details }) {
      const { attachementPool, attachements = [] } = details ?? {}
      // The files of the old asset don't apply to its replacement.
      const hasFiles = attachementPool && !isReplacement
      const files = hasFiles
        ? { attachementPoolID: attachementPool.ID, attachements }
        : { attachementPoolID: 0, attachements: [] }
      return { entry: asset ?? details!, files }
    },
    async valuesOf(entry) {
      const { assetTypeID, locationID } = entry
      await Promise.allSettled([assetTypes.readyWith(assetTypeID), roomLocations.readyWith(locationID)])
      const values = fromAsset(entry)
      if (isReplacement) return asReplacement(values)
      const fields = await loadFieldsOf(assetTypeID, entry).catch(() => [])
      return { ...values, ...(firstValues(fields) as Partial<AssetForm>) }
    },
    topics: values => [{ leads: ['assetType'], rest: Object.keys(values).filter(name => name.startsWith('cf_')) }],
    editUrl: ({ ID }) => `/assets/edit/${ID}`,
    request: (values, { quorlID, changed, ticket }, { entry }) => ({
      path: 'assetManagement/save',
      body: toRequest(values, {
        assetID: changed || undefined,
        quorlID: changed ? undefined : quorlID,
        replacedAssetID: isReplacement ? entry.value!.ID : undefined,
        ticket,
        customFields: customFields.value,
      }),
    }),
  })

  const { form, entry } = asset
  watch(
    () => form.values.assetStatus,
    (selectedStatuses, previousStatuses) => {
      form.values.assetStatus = resolveStatuses(selectedStatuses, previousStatuses)
    },
  )

  let latestRequest = 0
  /** Shows the custom fields of the selected type. */
  async function updateCustomFields(typeID: Id | undefined) {
    const requestNumber = ++latestRequest
    const fields = await loadFieldsOf(typeID, entry.value)
    // The user may have selected another type meanwhile.
    if (requestNumber !== latestRequest) return
    form.fill(firstValues(fields) as Partial<AssetForm>)
    customFields.value = fields
  }
  watch(
    () => [form.values.assetType[0]?.ID ?? undefined, entry.value] as const,
    ([typeID, currentEntry], [previousTypeID, previousEntry]) => {
      const isUnchanged = sameId(typeID, previousTypeID) && currentEntry === previousEntry
      if (!isUnchanged) void form.addPending(updateCustomFields(typeID)).catch(errorHandler.errorMessage)
    },
  )
  return { ...asset, customFields }
}
