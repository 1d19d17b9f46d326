import { ajax } from '@/core/ajax.ts'
import { appHistory } from '@/core/appHistory.ts'
import { events } from '@/core/events.ts'
import { quorls } from '@/core/quorls.ts'
import { router } from '@/core/router.ts'
import { sameId } from '@/core/text.ts'
import { assetTypes, roomLocations } from '@/core/trees.ts'
import { formFiles } from '@/entries/form/formFiles.ts'
import { givenToForm } from '@/entries/form/formOpening.ts'
import { useEditLock } from '@/entries/form/useEditLock.ts'
import { useFormLife } from '@/entries/form/useFormLife.ts'
import { lang } from '@/i18n/lang.ts'
import { errorHandler } from '@/ui/errorHandler.ts'
import { firstValues } from '@/ui/inputs/genericFields.ts'
import { useForm } from '@/ui/inputs/useForm.ts'
import { readListsAgain } from '@/ui/list/listMemory.ts'
import { loadCustomFields, type CustomFieldInput } from '@/tasks/types/dataTypes.ts'
import type { AssetAnswer, AssetDetails, AssetFieldsAnswer, AssetSaveAnswer } from '@api/assets.ts'
import { hasValue, type Flag, type Id } from '@api/common.ts'
import { ref, shallowRef, watch } from 'vue'
import { assetConfiguration } from './assets.ts'
import { asReplacement, assetFields, fromAsset, newAssetForm, toRequest, type AssetForm } from './assetForm.ts'

type Mode = 'new' | 'edit' | 'copy' | 'replace'

/** Creating an asset, and changing, copying or replacing one. */
export function useAssetForm() {
  const given = givenToForm()
  const mode: Mode = hasValue(given.copy)
    ? 'copy'
    : hasValue(given.replace)
      ? 'replace'
      : given.assetID
        ? 'edit'
        : 'new'
  const quorlID = ref<Id>(given.quorlID ?? '')
  const source = shallowRef<AssetDetails>()
  const customFields = shallowRef<CustomFieldInput[]>([])
  const isReady = ref(false)
  const failure = shallowRef<unknown>()

  const form = useForm<AssetForm>(newAssetForm(), values =>
    assetFields(values, {
      quorlID: quorlID.value,
      configuration: assetConfiguration.value,
      customFields: customFields.value,
    }),
  )
  const files = formFiles('assetManagement/attachment', () => ({ quorlID: quorlID.value }))
  const leave = () => appHistory.goBack() || router.replace('/assets')
  const lock = useEditLock(leave)

  async function open() {
    failure.value = undefined
    try {
      await Promise.all([assetTypes.ready(), roomLocations.ready(), assetConfiguration.ready()])
      if (given.assetID) await openAsset(given.assetID)
      isReady.value = true
    } catch (reason) {
      failure.value = reason
    }
  }

  async function openAsset(assetID: Id) {
    const answer = await ajax('assetManagement/detail').post<AssetAnswer & { isLocked?: Flag }>({ assetID })
    const asset = answer.assets!
    source.value = asset
    quorlID.value = asset.quorlID
    const values = fromAsset(asset)
    form.fill(mode === 'replace' ? asReplacement(values) : values)
    const { attachementPool, attachements } = asset
    if (mode !== 'replace' && attachementPool) {
      files.begin({ attachementPoolID: attachementPool.ID, attachements }, mode === 'edit' ? { assetID } : undefined)
    }
    if (mode === 'edit') {
      void lock.take({ itemType: 'asset', itemID: assetID, quorlID: asset.quorlID }, answer.isLocked)
    }
  }

  let latest = 0
  async function loadFields(typeID: Id | undefined) {
    const own = ++latest
    const answer = typeID ? await ajax(`assetTypes/${typeID}/customFields/`).get<AssetFieldsAnswer>() : undefined
    if (own !== latest) return
    const fields = loadCustomFields(answer?.customFields ?? [], source.value?.customFieldValuesList)
    form.replace(firstValues(fields) as Partial<AssetForm>)
    customFields.value = fields
  }
  watch(
    () => form.values.assetType[0]?.ID ?? undefined,
    (typeID, former) =>
      sameId(typeID, former) || void loadFields(typeID).catch(failure => errorHandler.errorMessage(failure)),
  )

  const titles: Record<Mode, () => string> = {
    new: () => lang.t('New asset', 'asset'),
    edit: () => lang.t('Edit asset', 'asset'),
    copy: () => lang.t('Copy asset', 'asset'),
    replace: () => lang.t('Replace asset', 'asset'),
  }

  async function send() {
    const isOwn = mode === 'edit'
    const request = toRequest(form.values, {
      ...(isOwn ? { assetID: source.value!.ID } : { quorlID: quorlID.value }),
      ...(mode === 'replace' && { replacedAssetID: source.value!.ID }),
      ticket: await files.ticketFor(isOwn),
      customFields: customFields.value,
    })
    return ajax('assetManagement/save').post<AssetSaveAnswer>(request)
  }

  const { submit, busy } = useFormLife<AssetSaveAnswer>({
    title: titles[mode],
    place: () => quorls.getName(quorlID.value),
    buttonText: () => lang.t('Save', 'asset'),
    isReady: () => isReady.value,
    isChanged: () => form.changed || files.uploadApi.value.ticket !== null,
    save: () => files.whenThere(() => form.submit(send)),
    async done({ asset }) {
      events.emit(mode === 'edit' ? 'itemUpdated' : 'itemCreated', { item: asset })
      readListsAgain()
      const url = `/assets/detail/${asset.ID}`
      if (mode === 'edit') await appHistory.leaveFor(url)
      else await router.replace(url)
    },
  })
  void open()
  return { form, customFields, isReady, failure, open, submit, busy, leave, uploadApi: files.uploadApi }
}
