import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { quorls } from '@/core/house/quorls.ts'
import { noPeriod, type ReportOffer } from '@/entries/reports/reportOffer.ts'
import { lang } from '@/i18n/lang.ts'
import type { ChosenPeriod } from '@/ui/inputs/PeriodInput.vue'
import type { TmToolRecord } from '@api/directory.ts'
import { exportColumns, firstColumns, type TaskExportRequest } from '@api/taskExport.ts'
import { exportName, exportPath, exportSpan } from './exportColumns.ts'

interface Chosen {
  taskType: string
  period: ChosenPeriod
  columns: string[]
}

/** The entries of a list in the app's own quorl, as a table. */
export function taskReport(type: string, tool?: TmToolRecord): ReportOffer<Chosen> {
  const quorl = quorls.get()?.[currentGlobals.value?.ID ?? '']
  const columns = firstColumns(tool)
  return {
    headline: lang.t('Export', 'tasks'),
    formats: ['xlsx', 'csv'],
    staysOpen: true,
    chosen: { taskType: '', period: noPeriod, columns: Object.keys(columns).filter(key => columns[key]) },
    fields: () => [
      type === 'TASK' && {
        name: 'taskType',
        type: 'choice',
        label: lang.t('Type', 'tasks'),
        options: [
          { value: '', label: lang.t('All types', 'tasks') },
          ...['TASK', 'TODO', 'WALK', 'INSPECTION'].map(value => ({
            value,
            label: lang.t(`taskType_${value}`, 'tasks'),
          })),
        ],
      },
      { name: 'period', type: 'period', label: lang.t('Timespan:', 'tasks') },
      {
        section: lang.t('Columns', 'tasks'),
        fields: [
          {
            name: 'columns',
            type: 'choices',
            label: lang.t('What the table shows', 'ideas'),
            options: exportColumns(lang, quorl ?? {}, tool).map(({ key, label }) => ({ value: key, label })),
          },
        ],
      },
    ],
    request: ({ taskType, period, columns: chosen }) => ({
      path: exportPath(type),
      name: exportName(type, tool),
      body: {
        type: type === 'TASK' ? taskType : type,
        cols: Object.fromEntries(Object.keys(columns).map(key => [key, chosen.includes(key)])),
        ...exportSpan(period, quorl?.createTime),
        quorlID: quorl?.ID ?? '',
      } satisfies TaskExportRequest,
    }),
  }
}
