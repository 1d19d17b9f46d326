import { router } from '@/core/pages/router.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Id } from '@api/common.ts'
import { mdiPencilOutline, mdiPlus } from '@mdi/js'
import { figures } from '../openFigures.ts'
import { editAreaModal } from './editAreaModal.ts'

/** The same number may also stand for a hotel: whoever looked at the cluster goes on with all of them. */
function forget(areaID: Id) {
  const others = Object.entries(router.currentRoute.value.query).filter(
    ([name, value]) => !['area', 'areaCompare'].includes(name) || !sameId(value as Id, areaID),
  )
  return router.replace({ query: Object.fromEntries(others) })
}

async function edit(areaID?: Id) {
  const ending = await editAreaModal.open(areaID).result.catch(() => undefined)
  if (!ending) return
  if (ending === 'deleted') await forget(areaID!)
  await figures.refresh()
}

/** For those who put hotels together. */
export function clustersMenu(): MoreItem[] {
  if (!figures.managed().length) return []
  const own = figures.areas().filter(({ mayChange }) => mayChange)
  return [
    { text: lang.t('New cluster', 'statistic'), icon: mdiPlus, run: () => edit() },
    ...own.map(({ ID, name }) => ({
      text: lang.t('Edit %name', 'statistic', { '%name': name }),
      icon: mdiPencilOutline,
      run: () => edit(ID),
    })),
  ]
}
