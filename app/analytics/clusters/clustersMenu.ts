import { router } from '@/core/pages/router.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Id } from '@api/common.ts'
import { mdiPencilOutline, mdiPlus } from '@mdi/js'
import { analyticsAccess } from '../analyticsAccess.ts'
import { editAreaModal } from './editClusterModal.ts'

/** Removes a deleted cluster from the URL, so that the page shows the default hotels. */
function removeFromUrl(areaID: Id) {
  const remainingParams = Object.entries(router.currentRoute.value.query).filter(
    ([name, value]) => !['area', 'areaCompare'].includes(name) || !sameId(value as Id, areaID),
  )
  return router.replace({ query: Object.fromEntries(remainingParams) })
}

/** Opens a cluster, or the form for a new one. Reloads the clusters if anything has changed. */
async function edit(areaID?: Id) {
  const result = await editAreaModal.open(areaID).result.catch(() => undefined)
  if (!result) return
  if (result === 'deleted') await removeFromUrl(areaID!)
  await analyticsAccess.refresh()
}

/** Menu items for users who may create or edit clusters. */
export function clustersMenu(): MoreItem[] {
  if (!analyticsAccess.manageableHotels().length) return []
  const createItem = { text: lang.t('New cluster', 'statistic'), icon: mdiPlus, run: () => edit() }
  const editableClusters = analyticsAccess.clusters().filter(({ mayChange }) => mayChange)
  const editItems = editableClusters.map(({ ID, name }) => ({
    text: lang.t('Edit %name', 'statistic', { '%name': name }),
    icon: mdiPencilOutline,
    run: () => edit(ID),
  }))
  return [createItem, ...editItems]
}
