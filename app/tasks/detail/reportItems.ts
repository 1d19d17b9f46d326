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
  const exportsChecklist =
    Boolean(entry.clMeta) &&
    kindOf(entry.type).section === 'tasks' &&
    rights.hasAccess(entry.quorlID, 'tasks', 'checklistExport')
  return [
    { text: lang.t('PDF', 'tasks'), icon: mdiFilePdfBox, run: () => taskPdfModal.openForEntry(entry) },
    exportsChecklist && {
      text: lang.t('Export checklist', 'tasks'),
      icon: mdiTableArrowDown,
      run: () => exportChecklist(entry),
    },
    exportsChecklist &&
      isRepeating(entry) && {
        text: lang.t('Checklist completion', 'tasks'),
        icon: mdiChartBar,
        run: () => openStatistic(entry),
      },
    canBeIncluded(entry) && {
      text: lang.t('Include in analytics', 'tasks'),
      icon: mdiChartBoxPlusOutline,
      run: askForAnalytics,
    },
  ].filter(item => item !== false)
}
