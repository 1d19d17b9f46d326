import { quorls } from '@/core/quorls.ts'
import { user } from '@/core/user.ts'
import type { MoreItem } from '@/entries/MoreMenu.vue'
import { lang } from '@/i18n/lang.ts'
import type { TaskListRequest } from '@api/tasks.ts'
import { mdiFilePdfBox, mdiQrcodeScan, mdiTableArrowDown } from '@mdi/js'
import { computed } from 'vue'
import { taskExportModal } from '../export/taskExportModal.ts'
import { taskPdfModal } from '../export/taskPdfModal.ts'
import type { TaskList } from './taskLists.ts'

interface Shown {
  query: () => object
  /** The sections that are folded away. */
  hidden: () => Set<string>
  /** Narrows the list to the place that a code names. */
  scanPlace?: () => unknown
}

/** What can be done with a whole list. */
export function useListMenu(list: TaskList, { query, hidden, scanPlace }: Shown) {
  // The app's own quorl stands first.
  const canExport = () => user.getSortedQuorls()[0]?.products.includes(list.exportProduct)
  const printed = () => ({
    filters: query() as TaskListRequest,
    type: list.type,
    sections: list.sections.filter(name => !hidden().has(name)),
  })
  return computed((): MoreItem[] => [
    ...(scanPlace ? [{ text: lang.t('Scan location', 'guestRequests'), icon: mdiQrcodeScan, run: scanPlace }] : []),
    { text: lang.t('PDF', 'tasks'), icon: mdiFilePdfBox, run: () => taskPdfModal.open(printed()) },
    ...(quorls.size() && canExport()
      ? [
          {
            text: lang.t('Export', 'tasks'),
            icon: mdiTableArrowDown,
            run: () => taskExportModal.open(list.type, list.tool),
          },
        ]
      : []),
  ])
}
