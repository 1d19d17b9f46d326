import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { quorls } from '@/core/org/quorls.ts'
import { rights } from '@/core/org/rights.ts'
import { sameId } from '@/core/text.ts'
import { reportModal } from '@/entries/reports/reportModal.ts'
import { lang } from '@/i18n/lang.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { FilterParams } from '@/ui/list/filterFields.ts'
import type { ShownList } from '@/ui/list/listDescription.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import { mdiFolderEditOutline, mdiTableArrowDown } from '@mdi/js'
import { ideaCategories, managedQuorls } from './ideaCategories.ts'
import { ideasReport } from './ideasReport.ts'

/**
 * Returns the options for filtering by category: the categories of the selected hotel, or of all. If there are several
 * hotels, each option includes the name of its hotel.
 */
export function categoryChoices({ quorlID: selectedQuorlID }: FilterParams) {
  const categories = ideaCategories.getAll()
  const visibleCategories = selectedQuorlID
    ? categories.filter(({ quorlID }) => sameId(quorlID, selectedQuorlID))
    : categories
  const firstQuorlID = visibleCategories[0]?.quorlID
  const hasSeveralHotels = visibleCategories.some(({ quorlID }) => !sameId(quorlID, firstQuorlID))
  const options = visibleCategories.map(({ ID, quorlID, name }) => ({
    value: String(ID),
    label: hasSeveralHotels ? `${name} · ${quorls.getName(quorlID)}` : name,
  }))
  return [{ value: '', label: lang.t('All', 'tasks') }, ...options]
}

/** Returns the additional menu items for the list of ideas. */
export function ideaMenu(list: ShownList): MoreItem[] {
  const items: MoreItem[] = []
  if (managedQuorls().length) {
    items.push({
      text: lang.t('Categories', 'ideas'),
      icon: mdiFolderEditOutline,
      run: () => openDialog(() => import('./IdeaCategoryCtrl.vue'), { first: list.texts.value.quorlID }),
    })
  }
  if (rights.hasAccess(currentGlobals.value?.ID ?? '', 'idea', 'export')) {
    items.push({
      text: lang.t('Export', 'tasks'),
      icon: mdiTableArrowDown,
      run: () => reportModal.open(ideasReport(list.query())),
    })
  }
  return items
}
