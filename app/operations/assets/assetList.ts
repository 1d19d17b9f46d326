import { events } from '@/core/events.ts'
import { assetTypes, roomLocations } from '@/core/org/trees.ts'
import { reportsMenu } from '@/entries/reports/reportsMenu.ts'
import { lang } from '@/i18n/lang.ts'
import { chooseQuorl, type CreateOffer } from '@/ui/create/createOffers.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import {
  selectFilterField,
  treeFilterField,
  orderFilterField,
  periodFilterField,
  quorlFilterField,
  type FilterField,
} from '@/ui/list/filterFields.ts'
import { currentQuorlFirst } from '@/ui/list/currentQuorlFirst.ts'
import type { ListDescription, ShownList } from '@/ui/list/listDescription.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Asset } from '@api/operations/assets.ts'
import type { Id } from '@api/common.ts'
import { areas } from '@api/org/entryTypes.ts'
import { mdiFileTreeOutline, mdiFormTextbox, mdiTableArrowUp } from '@mdi/js'
import { tagsMenu } from '../tagsMenu.ts'
import { assetExportMenu } from './assetExports.ts'
import { assetTypesItem } from './assetTypesItem.ts'
import { assetConfiguration, assetQuorls } from './assets.ts'

const dates = () => [
  { value: 'purchaseDate', label: lang.t('Purchase date', 'asset') },
  { value: 'firstUseDate', label: lang.t('First use date', 'asset') },
  { value: 'warrantyEnd', label: lang.t('Warranty end', 'asset') },
  { value: 'endOfLife', label: lang.t('End of life', 'asset') },
  { value: 'createTime', label: lang.t('Create time', 'asset') },
]

const sorts = () => [
  { value: 'createTime', label: lang.t('Last action', 'asset') },
  { value: 'nameAsc', label: lang.t('Name ascending', 'asset') },
  { value: 'nameDesc', label: lang.t('Name descending', 'asset') },
  { value: 'purchaseDateAsc', label: lang.t('Purchase date ascending', 'asset') },
  { value: 'purchaseDateDesc', label: lang.t('Purchase date descending', 'asset') },
  { value: 'firstUseDateAsc', label: lang.t('First use date ascending', 'asset') },
  { value: 'firstUseDateDesc', label: lang.t('First use date descending', 'asset') },
  { value: 'warrantyEndAsc', label: lang.t('Warranty end ascending', 'asset') },
  { value: 'warrantyEndDesc', label: lang.t('Warranty end descending', 'asset') },
  { value: 'endOfLifeAsc', label: lang.t('End of life ascending', 'asset') },
  { value: 'endOfLifeDesc', label: lang.t('End of life descending', 'asset') },
  { value: 'createTimeAsc', label: lang.t('Create time ascending', 'asset') },
  { value: 'createTimeDesc', label: lang.t('Create time descending', 'asset') },
]

/** Filters by the name of the asset. Only links use this, since users search for any word instead. */
const byName = (): FilterField => ({ params: { name: '' }, summary: ({ name }) => name || undefined })

/** Filters by one of the asset's dates, within a period. Selecting another kind of date resets the period. */
function byDate(): FilterField[] {
  const days = periodFilterField()
  return [
    selectFilterField({
      name: 'dateFilter',
      label: lang.t('Filter by date', 'asset'),
      options: [{ value: '', label: lang.t('Any time', 'asset') }, ...dates()],
      folded: true,
      also: () => ({ periodStart: '', periodEnd: '' }),
    }),
    { ...days, input: texts => (texts.dateFilter ? days.input!(texts) : undefined) },
  ]
}

export const assetList = (): ListDescription<Asset> => ({
  title: lang.t('Assets', 'assets'),
  type: 'asset',
  module: 'assets',
  url: 'assetManagement/assets',
  items: 'assets',
  key: ({ ID }) => String(ID),
  search: { type: 3 },
  searchesItself: true,
  filters: [
    quorlFilterField(areas.asset.module),
    byName(),
    selectFilterField({
      name: 'status',
      label: lang.t('Status', 'asset'),
      options: [
        { value: '', label: lang.t('All', 'tasks') },
        ...(assetConfiguration.value?.statuses.map(({ key, label }) => ({ value: key, label })) ?? []),
      ],
    }),
    treeFilterField({ name: 'typeID', label: lang.t('Type', 'asset'), tree: assetTypes }),
    treeFilterField({ name: 'locationID', label: lang.t('Location', 'asset'), tree: roomLocations }),
    ...byDate(),
    orderFilterField({ label: lang.t('Sort', 'asset'), options: sorts(), otherwise: 'createTime', folded: true }),
  ],
  empty: lang.t('There are no assets here.', 'asset'),
  create: createOffersForAssets(),
  menu: listMenu,
  rowHeight: 76,
})

function createOffersForAssets(): CreateOffer[] {
  const quorlIDs = assetQuorls('write').map(({ ID }) => ID)
  if (!quorlIDs.length) return []
  return [
    {
      text: lang.t('New asset', 'asset'),
      icon: 'assets',
      quorlIDs,
      url: quorlID => `/assets/create/${quorlID}`,
    },
  ]
}

function listMenu({ query, texts }: ShownList): MoreItem[] {
  const { quorlID } = texts.value
  const items: MoreItem[] = [...assetExportMenu(query), ...reportsMenu()]
  if (assetQuorls('write').length) {
    items.push({
      text: lang.t('Import assets', 'asset'),
      icon: mdiTableArrowUp,
      run: () => importAssets(quorlID),
    })
  }
  const administratedIDs = assetQuorls('administrate').map(({ ID }) => ID)
  const mayEditTypes = currentQuorlFirst(administratedIDs, quorlID).length > 0
  if (mayEditTypes) {
    items.push(
      { ...assetTypesItem(quorlID), icon: mdiFileTreeOutline },
      {
        text: lang.t('Manage data types', 'repairs'),
        icon: mdiFormTextbox,
        run: () => openDialog(() => import('@/tasks/types/DataTypesModal.vue'), { module: 'asset', shown: quorlID }),
      },
    )
  }
  return [...items, ...tagsMenu()]
}

async function importAssets(shownQuorlID?: Id) {
  const quorlIDs = assetQuorls('write').map(({ ID }) => ID)
  const quorlID = await chooseQuorl(quorlIDs, shownQuorlID)
  if (quorlID === undefined) return
  const dialog = openDialog(() => import('./import/AssetImportModal.vue'), { quorlID })
  const hasImported = await dialog.result.catch(() => undefined)
  // Reload the list.
  if (hasImported) events.emit('resumeApp', { forced: true })
}
