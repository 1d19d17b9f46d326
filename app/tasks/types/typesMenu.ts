import { rights } from '@/core/rights.ts'
import { lang } from '@/i18n/lang.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { TmToolRecord } from '@api/directory.ts'
import { mdiFileTreeOutline, mdiFormTextbox } from '@mdi/js'
import { dataTypesModal } from './dataTypesModal.ts'
import { typesModal } from './typesModal.ts'
import { guestTypes, repairTypes, toolTypes, type TypeTree } from './typeTrees.ts'

const item = (info: () => TypeTree): MoreItem[] => {
  const { title, quorlIDs } = info()
  return quorlIDs.length ? [{ text: title, icon: mdiFileTreeOutline, run: () => typesModal.open(info) }] : []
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
            run: () => dataTypesModal.open({ module: 'repair' }),
          },
        ]
      : []),
  ],
  guests: () => item(guestTypes),
  /** A tool may have several trees. */
  tool: (tool: TmToolRecord) => (tool.trees ?? []).flatMap(({ key }) => item(() => toolTypes(tool, key))),
}
