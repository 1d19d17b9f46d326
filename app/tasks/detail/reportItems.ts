import { rights } from '@/core/org/rights.ts'
import { lang } from '@/i18n/lang.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { mdiChartBar, mdiChartBoxPlusOutline, mdiFilePdfBox, mdiTableArrowDown } from '@mdi/js'
import { exportChecklist } from '../export/checklistReport.ts'
import { taskPdfModal } from '../export/taskPdfModal.ts'
import { isRepeating } from '../repeatText.ts'
import { kindOf } from '../taskKinds.ts'
import { canBeIncluded } from './useAnalyticsQuestion.ts'

function openStatistic({ taskID, dayID, quorlID, title, taskGroupID, repeat }: TaskEvent) {
  const statistic = { subject: { taskID, dayID }, quorlID, title, taskGroupID, repeatType: repeat?.type }
  return openDialog(() => import('../statistics/ChecklistCompletionStatisticModalCtrl.vue'), { statistic })
}

/** Menu items for exports and analytics. */
export function reportItems(entry: TaskEvent, askForAnalytics: () => unknown): MoreItem[] {
  const items: MoreItem[] = [
    { text: lang.t('PDF', 'tasks'), icon: mdiFilePdfBox, run: () => taskPdfModal.openForEntry(entry) },
  ]
  const canExportChecklist =
    Boolean(entry.clMeta) &&
    kindOf(entry.type).section === 'tasks' &&
    rights.hasAccess(entry.quorlID, 'tasks', 'checklistExport')
  if (canExportChecklist) {
    const text = lang.t('Export checklist', 'tasks')
    items.push({ text, icon: mdiTableArrowDown, run: () => exportChecklist(entry) })
  }
  if (canExportChecklist && isRepeating(entry)) {
    const text = lang.t('Checklist completion', 'tasks')
    items.push({ text, icon: mdiChartBar, run: () => openStatistic(entry) })
  }
  if (canBeIncluded(entry)) {
    const text = lang.t('Include in analytics', 'tasks')
    items.push({ text, icon: mdiChartBoxPlusOutline, run: askForAnalytics })
  }
  return items
}
