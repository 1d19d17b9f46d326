import { lang } from '@/i18n/lang.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import { currentQuorlFirst } from '@/ui/list/currentQuorlFirst.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Id } from '@api/common.ts'
import type { TmToolRecord } from '@api/org/directory.ts'
import { mdiFileTreeOutline, mdiFormTextbox } from '@mdi/js'
import { guestTypes, repairTypes, taskTypes, toolTypes, type TypeTree } from './typeTrees.ts'

/** Returns the menu item for a tree of types, if the user may edit it. The hotel in `shown` comes first. */
function itemsFor(typeTree: () => TypeTree, shown?: Id): MoreItem[] {
  const info = () => {
    const tree = typeTree()
    return { ...tree, quorlIDs: currentQuorlFirst(tree.quorlIDs, shown) }
  }
  const { title, quorlIDs } = info()
  if (!quorlIDs.length) return []
  const run = () => openDialog(() => import('./TypesModal.vue'), { info })
  return [{ text: title, icon: mdiFileTreeOutline, run }]
}

/** Menu items with which administrators open the types of a list, such as the types of repairs. */
export const typesMenu = {
  tasks: (shown?: Id) => itemsFor(taskTypes, shown),
  repairs(shown?: Id): MoreItem[] {
    const items = itemsFor(repairTypes, shown)
    if (!items.length) return []
    const dataTypesItem: MoreItem = {
      text: lang.t('Manage data types', 'repairs'),
      icon: mdiFormTextbox,
      run: () => openDialog(() => import('./DataTypesModal.vue'), { module: 'repair', shown }),
    }
    return [...items, dataTypesItem]
  },
  guests: (shown?: Id) => itemsFor(guestTypes, shown),
  /** Returns a menu item for each tree of a custom tool, since a tool may have several. */
  tool: (tool: TmToolRecord, shown?: Id) =>
    (tool.trees ?? []).flatMap(({ key }) => itemsFor(() => toolTypes(tool, key), shown)),
}
