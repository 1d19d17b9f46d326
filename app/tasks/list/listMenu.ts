import { router } from '@/core/pages/router.ts'
import type { QuorlRecord } from '@/core/org/quorls.ts'
import { sameId } from '@/core/text.ts'
import { reportModal } from '@/entries/reports/reportModal.ts'
import { lang } from '@/i18n/lang.ts'
import type { ShownList } from '@/ui/list/listDescription.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Id } from '@api/common.ts'
import type { TmToolRecord } from '@api/org/directory.ts'
import type { TaskListRequest } from '@api/tasks/tasks.ts'
import { mdiChartBar, mdiFilePdfBox, mdiQrcodeScan, mdiTableArrowDown } from '@mdi/js'
import { statisticQuorls } from '../statisticQuorls.ts'
import { taskPdfModal } from '../export/taskPdfModal.ts'
import { exportQuorls, taskReport } from '../export/taskReport.ts'
import { scanLocation } from '../scanLocation.ts'
import { taskTemplates } from './taskTemplates.ts'

interface MenuOptions {
  type: string
  /** The product that a hotel needs to export this list. */
  exportProduct: string
  /** The parts that can be selected for the PDF, in their order there. */
  sections: readonly string[]
  tool?: TmToolRecord
  /** Whether locations have codes that can be scanned, as rooms do. */
  hasPlaceCodes?: true
  /** Returns additional menu items for administrators. */
  manages?: (shown?: Id) => MoreItem[]
}

async function filterByScan(list: ShownList) {
  const locationID = await scanLocation()
  if (locationID) list.set({ quorlID: '', locationID: String(locationID) })
}

/** Returns the items for the "More" menu of a task list. */
export const listMenu =
  ({ type, exportProduct, sections, tool, hasPlaceCodes, manages }: MenuOptions) =>
  (list: ShownList): MoreItem[] => {
    const shown = list.texts.value.quorlID
    const isOffered = (places: QuorlRecord[]) => places.some(({ ID }) => !shown || sameId(ID, shown))
    const exportPlaces = exportQuorls(exportProduct)
    const module = { REPAIR: 'repair', GUEST: 'guest' }[type]
    const print = () =>
      taskPdfModal.openForList({
        filters: list.query() as TaskListRequest,
        type,
        sections: sections.filter(name => !list.hidden.has(name)),
      })
    return [
      hasPlaceCodes && {
        text: lang.t('Scan location', 'guestRequests'),
        icon: mdiQrcodeScan,
        run: () => filterByScan(list),
      },
      { text: lang.t('PDF', 'tasks'), icon: mdiFilePdfBox, run: print },
      isOffered(exportPlaces) && {
        text: lang.t('Export', 'tasks'),
        icon: mdiTableArrowDown,
        run: () => reportModal.open(taskReport(type, exportPlaces, shown, tool)),
      },
      isOffered(statisticQuorls(module ?? tool?.accessedType ?? '')) && {
        text: lang.t('Statistics', 'statistic'),
        icon: mdiChartBar,
        run: () => router.push({ path: `/statistics/${module ?? tool?.key}`, query: shown ? { quorlID: shown } : {} }),
      },
      ...(type === 'TASK' ? taskTemplates(shown) : []),
      ...(manages?.(shown) ?? []),
    ].filter(item => Boolean(item)) as MoreItem[]
  }
