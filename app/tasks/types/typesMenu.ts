import { rights } from '@/core/house/rights.ts'
import { lang } from '@/i18n/lang.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { TmToolRecord } from '@api/directory.ts'
import { mdiFileTreeOutline, mdiFormTextbox } from '@mdi/js'
import { guestTypes, repairTypes, toolTypes, type TypeTree } from './typeTrees.ts'

const item = (info: () => TypeTree): MoreItem[] => {
  const { title, quorlIDs } = info()
  const run = () => openDialog(() => import('./TypesModal.vue'), { info })
  return quorlIDs.length ? [{ text: title, icon: mdiFileTreeOutline, run }] : []
}

/** What administrators of a list's types find in its menu. */
export const typesMenu = {
  repairs: (): MoreItem[] => [
    ...item(repairTypes),
    ...(rights.hasSomeAccess('repair', 'editCategoryTree')
      ? [
          {
            text: lang.t('Manage data types', 'repairs'),
            icon: mdiFormTextbox,
            run: () => openDialog(() => import('./DataTypesModal.vue'), { module: 'repair' }),
          },
        ]
      : []),
  ],
  guests: () => item(guestTypes),
  /** A tool may have several trees. */
  tool: (tool: TmToolRecord) => (tool.trees ?? []).flatMap(({ key }) => item(() => toolTypes(tool, key))),
}
