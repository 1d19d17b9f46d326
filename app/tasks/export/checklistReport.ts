import { ajax } from '@/core/requests/ajax.ts'
import { forFiles } from '@/core/requests/patience.ts'
import { saveExportFile } from '@/core/requests/saveExportFile.ts'
import { reportModal } from '@/entries/reports/reportModal.ts'
import { daysToCome, mayReport, needsDays, type ReportOffer } from '@/entries/reports/reportOffer.ts'
import { lang } from '@/i18n/lang.ts'
import { errorHandler } from '@/ui/errorHandler.ts'
import type { ChosenPeriod } from '@/ui/inputs/PeriodInput.vue'
import type { ChecklistExportRequest } from '@api/checklistStatistic.ts'
import type { TaskEvent } from '@api/tasks.ts'
import { repeats } from '../repeatText.ts'
import { always, durations, spanOf } from './chosenDays.ts'

const path = 'tmExport/checklist'

type Reach = 'day' | 'repeats' | 'template'
const reachOf = (reach: Reach) => ({ withRepeats: reach !== 'day', allFromTemplate: reach === 'template' })

/** The answers of one day, of the whole series, or of all that was made from the same template. */
const checklistReport = ({
  taskID,
  dayID,
  title,
  templateID,
  quorlID,
}: TaskEvent): ReportOffer<{ reach: Reach; period: ChosenPeriod }> => ({
  headline: lang.t('Export checklist', 'tasks'),
  formats: ['xlsx', 'csv'],
  chosen: { reach: 'repeats', period: always },
  fields: ({ reach }) => [
    {
      name: 'reach',
      type: 'radio',
      label: lang.t('Which answers', 'tasks'),
      options: [
        { value: 'day', label: lang.t('This day', 'tasks') },
        { value: 'repeats', label: lang.t('All days', 'tasks') },
        ...(templateID ? [{ value: 'template', label: lang.t('All from this template', 'tasks') }] : []),
      ],
    },
    reach !== 'day' && {
      name: 'period',
      type: 'period',
      names: durations,
      label: lang.t('Timespan:', 'tasks'),
      check: needsDays,
    },
  ],
  schedule: mayReport('tasks', quorlID)
    ? ({ reach, period }) => ({
        reportName: title,
        reportType: 'taskExport',
        quorlID,
        meta: { filters: { subject: { taskID, dayID }, ...reachOf(reach), ...daysToCome(period) } },
      })
    : undefined,
  request: ({ reach, period }) => ({
    path,
    name: title,
    body: {
      subject: { taskID, dayID },
      ...(reach === 'day' ? { duration: 'all' } : spanOf(period)),
      ...reachOf(reach),
    } satisfies ChecklistExportRequest,
  }),
})

/** The answers of an entry's checklist as a table. Only where there are several days is there anything to choose. */
export async function exportChecklist(entry: TaskEvent) {
  if (repeats(entry)) return void reportModal.open(checklistReport(entry))
  const { taskID, dayID, title } = entry
  const request: ChecklistExportRequest = { subject: { taskID, dayID }, duration: 'all' }
  try {
    await saveExportFile(await ajax(path, { patience: forFiles }).post<unknown>(request), title)
  } catch (failure) {
    void errorHandler.errorMessage(failure)
  }
}
