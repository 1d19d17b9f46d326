import { ajax } from '@/core/requests/ajax.ts'
import { forFiles } from '@/core/requests/patience.ts'
import { saveExportFile } from '@/core/requests/saveExportFile.ts'
import { reportModal } from '@/entries/reports/reportModal.ts'
import { daysToCome, mayReport, needsDays, type ReportOffer } from '@/entries/reports/reportOffer.ts'
import { lang } from '@/i18n/lang.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import type { ChosenPeriod } from '@/ui/inputs/PeriodInput.vue'
import type { ChecklistExportRequest } from '@api/tasks/checklistStatistic.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { repeats } from '../repeatText.ts'
import { always, durations, spanOf } from './chosenDays.ts'

const path = 'tmExport/checklist'

type Reach = 'day' | 'repeats' | 'template'
const reachOf = (reach: Reach) => ({ withRepeats: reach !== 'day', allFromTemplate: reach === 'template' })

const subjectOf = ({ taskID, dayID }: TaskEvent) => ({ taskID, dayID })

/** Whether there are answers of other days, too. */
const hasMore = (entry: TaskEvent) => repeats(entry) || Boolean(entry.templateID)

/** The answers of one day, of the whole series, or of all that was made from the same template. */
const checklistReport = (entry: TaskEvent): ReportOffer<{ reach: Reach; period: ChosenPeriod }> => ({
  headline: lang.t('Export checklist', 'tasks'),
  formats: ['xlsx', 'csv'],
  chosen: { reach: repeats(entry) ? 'repeats' : 'day', period: always },
  fields: ({ reach }) => [
    hasMore(entry) && {
      name: 'reach',
      type: 'radio',
      label: lang.t('Which answers', 'tasks'),
      options: [
        { value: 'day', label: lang.t('This day', 'tasks') },
        ...(repeats(entry) ? [{ value: 'repeats', label: lang.t('All days', 'tasks') }] : []),
        ...(entry.templateID ? [{ value: 'template', label: lang.t('All from this template', 'tasks') }] : []),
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
  schedule: mayReport('tasks', entry.quorlID)
    ? ({ reach, period }) => ({
        reportName: entry.title,
        reportType: 'taskExport',
        quorlID: entry.quorlID,
        meta: { filters: { subject: subjectOf(entry), ...reachOf(reach), ...daysToCome(period) } },
      })
    : undefined,
  request: ({ reach, period }) => ({
    path,
    name: entry.title,
    body: {
      subject: subjectOf(entry),
      ...(reach === 'day' ? { duration: 'all' } : spanOf(period)),
      ...reachOf(reach),
    } satisfies ChecklistExportRequest,
  }),
})

/** The answers of an entry's checklist as a table. Where there is nothing to choose, it comes at once. */
export async function exportChecklist(entry: TaskEvent) {
  if (hasMore(entry) || mayReport('tasks', entry.quorlID)) return void reportModal.open(checklistReport(entry))
  const request: ChecklistExportRequest = { subject: subjectOf(entry), duration: 'all' }
  try {
    await saveExportFile(await ajax(path, { patience: forFiles }).post<unknown>(request), entry.title)
  } catch (failure) {
    void errorHandler.errorMessage(failure)
  }
}
