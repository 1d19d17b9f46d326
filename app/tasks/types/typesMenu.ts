import { lang } from '@/i18n/lang.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import { currentQuorlFirst } from '@/ui/list/currentQuorlFirst.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Id } from '@api/common.ts'
import type { TmToolRecord } from '@api/org/directory.ts'
import { mdiFileTreeOutline, mdiFormTextbox } from '@mdi/js'
import { guestTypes, repairTypes, taskTypes, toolTypes, type TypeTree } from './typeTrees.ts'

function item(infoOf: () => TypeTree, shown?: Id): MoreItem[] {
  const info = () => {
    const tree = infoOf()
    return { ...tree, quorlIDs: currentQuorlFirst(tree.quorlIDs, shown) }
  }
  const { title, quorlIDs } = info()
  const run = () => openDialog(() => import('./TypesModal.vue'), { info })
  return quorlIDs.length ? [{ text: title, icon: mdiFileTreeOutline, run }] : []
}

/** Menu items with which administrators open the types of a list, such as the types of repairs. */
export const typesMenu = {
  tasks: (shown?: Id) => item(taskTypes, shown),
  repairs(shown?: Id): MoreItem[] {
    const types = item(repairTypes, shown)
    return types.length
      ? [
          ...types,
          {
            text: lang.t('Manage data types', 'repairs'),
            icon: mdiFormTextbox,
            run: () => openDialog(() => import('./DataTypesModal.vue'), { module: 'repair', shown }),
          },
        ]
      : []
  },
  guests: (shown?: Id) => item(guestTypes, shown),
  /** Returns a menu item for each tree of a custom tool, since a tool may have several. */
  tool: (tool: TmToolRecord, shown?: Id) =>
    (tool.trees ?? []).flatMap(({ key }) => item(() => toolTypes(tool, key), shown)),
}
