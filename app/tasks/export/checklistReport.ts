import { ajax } from '@/core/requests/ajax.ts'
import { fileTimeoutMs } from '@/core/requests/requestTimeout.ts'
import { saveExportFile } from '@/core/requests/saveExportFile.ts'
import { reportModal } from '@/entries/reports/reportModal.ts'
import { scheduledDaysOf, canScheduleReports, needsDays, type ReportOffer } from '@/entries/reports/reportOffer.ts'
import { lang } from '@/i18n/lang.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import type { FieldOption } from '@/ui/forms/formFields.ts'
import type { ChosenPeriod } from '@/ui/inputs/PeriodInput.vue'
import type { ChecklistExportRequest } from '@api/tasks/checklistStatistic.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { isRepeating } from '../repeatText.ts'
import { wholePeriod, exportPeriods, periodParams } from './exportPeriod.ts'

const path = 'tmExport/checklist'

/** Which answers to export: of one occurrence, of the whole series, or of all entries made from the same template. */
type Reach = 'day' | 'repeats' | 'template'
const reachParams = (reach: Reach) => ({ withRepeats: reach !== 'day', allFromTemplate: reach === 'template' })

const subjectOf = ({ taskID, dayID }: TaskEvent) => ({ taskID, dayID })

/** Whether other occurrences of the series, or other entries from the same template, may have answers, too. */
const hasMore = (entry: TaskEvent) => isRepeating(entry) || Boolean(entry.templateID)

function reachOptions(entry: TaskEvent): FieldOption[] {
  const options = [{ value: 'day', label: lang.t('This day', 'tasks') }]
  if (isRepeating(entry)) options.push({ value: 'repeats', label: lang.t('All days', 'tasks') })
  if (entry.templateID) options.push({ value: 'template', label: lang.t('All from this template', 'tasks') })
  return options
}

/** Returns the options to export the answers to a checklist. */
const checklistReport = (entry: TaskEvent): ReportOffer<{ reach: Reach; period: ChosenPeriod }> => ({
  headline: lang.t('Export checklist', 'tasks'),
  formats: ['xlsx', 'csv'],
  chosen: { reach: isRepeating(entry) ? 'repeats' : 'day', period: wholePeriod },
  fields: ({ reach }) => [
    hasMore(entry) && {
      name: 'reach',
      type: 'radio',
      label: lang.t('Which answers', 'tasks'),
      options: reachOptions(entry),
    },
    reach !== 'day' && {
      name: 'period',
      type: 'period',
      names: exportPeriods,
      label: lang.t('Timespan:', 'tasks'),
      check: needsDays,
    },
  ],
  schedule: canScheduleReports('tasks', entry.quorlID)
    ? ({ reach, period }) => ({
        reportName: entry.title,
        reportType: 'taskExport',
        quorlID: entry.quorlID,
        meta: { filters: { subject: subjectOf(entry), ...reachParams(reach), ...scheduledDaysOf(period) } },
      })
    : undefined,
  request: ({ reach, period }) => ({
    path,
    name: entry.title,
    body: {
      subject: subjectOf(entry),
      ...(reach === 'day' ? { duration: 'all' } : periodParams(period)),
      ...reachParams(reach),
    } satisfies ChecklistExportRequest,
  }),
})

/** Exports the answers to an entry's checklist as a table. Opens a dialog first if there is anything to choose. */
export async function exportChecklist(entry: TaskEvent) {
  const hasOptions = hasMore(entry) || canScheduleReports('tasks', entry.quorlID)
  if (hasOptions) {
    reportModal.open(checklistReport(entry))
    return
  }
  const request: ChecklistExportRequest = { subject: subjectOf(entry), duration: 'all' }
  try {
    const file = await ajax(path, { timeoutMs: fileTimeoutMs }).post<unknown>(request)
    await saveExportFile(file, entry.title)
  } catch (failure) {
    void errorHandler.errorMessage(failure)
  }
}
