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

/** Opens the dialog to print the displayed entries, with the sections that aren't collapsed. */
const print = (list: ShownList, { type, sections }: MenuOptions) =>
  taskPdfModal.openForList({
    filters: list.query() as TaskListRequest,
    type,
    sections: sections.filter(name => !list.hidden.has(name)),
  })

function openStatistics(name: string | undefined, quorlID: string | undefined) {
  return router.push({ path: `/statistics/${name}`, query: quorlID ? { quorlID } : {} })
}

/** Returns the items for the "More" menu of a task list. */
export const listMenu =
  (options: MenuOptions) =>
  (list: ShownList): MoreItem[] => {
    const { type, exportProduct, tool, hasPlaceCodes, manages } = options
    const selectedQuorl = list.texts.value.quorlID
    /** Whether the list shows any of these hotels. */
    const showsAnyOf = (quorls: QuorlRecord[]) => quorls.some(({ ID }) => !selectedQuorl || sameId(ID, selectedQuorl))
    const items: MoreItem[] = []
    if (hasPlaceCodes) {
      const text = lang.t('Scan location', 'guestRequests')
      items.push({ text, icon: mdiQrcodeScan, run: () => filterByScan(list) })
    }
    items.push({ text: lang.t('PDF', 'tasks'), icon: mdiFilePdfBox, run: () => print(list, options) })

    const exportableQuorls = exportQuorls(exportProduct)
    if (showsAnyOf(exportableQuorls)) {
      const openExport = () => reportModal.open(taskReport(type, exportableQuorls, selectedQuorl, tool))
      items.push({ text: lang.t('Export', 'tasks'), icon: mdiTableArrowDown, run: openExport })
    }

    const module = { REPAIR: 'repair', GUEST: 'guest' }[type]
    if (showsAnyOf(statisticQuorls(module ?? tool?.accessedType ?? ''))) {
      items.push({
        text: lang.t('Statistics', 'statistic'),
        icon: mdiChartBar,
        run: () => openStatistics(module ?? tool?.key, selectedQuorl),
      })
    }
    if (type === 'TASK') items.push(...taskTemplates(selectedQuorl))
    if (manages) items.push(...manages(selectedQuorl))
    return items
  }
