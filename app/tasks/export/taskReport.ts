import { quorls, type QuorlRecord } from '@/core/org/quorls.ts'
import { membership } from '@/core/people/membership.ts'
import { sameId } from '@/core/text.ts'
import { noPeriod, type ReportOffer } from '@/entries/reports/reportOffer.ts'
import { lang } from '@/i18n/lang.ts'
import type { ChosenPeriod } from '@/ui/inputs/PeriodInput.vue'
import type { Id } from '@api/common.ts'
import type { TmToolRecord } from '@api/org/directory.ts'
import { exportColumns, defaultColumns, type TaskExportRequest } from '@api/tasks/taskExport.ts'
import { exportName, exportPath, exportSpan } from './exportColumns.ts'

interface Chosen {
  quorlID: string
  taskType: string
  period: ChosenPeriod
  columns: string[]
}

/** Returns the hotels that have the product for exporting these entries. */
export const exportQuorls = (product: string) =>
  membership.getSortedQuorls().filter(({ ID }) => membership.hasProduct(product, ID))

/**
 * Export of a hotel's entries as a table: by default of the displayed hotel, if possible, else of the user's own.
 * `exportableQuorls` are the hotels that can be selected.
 */
export function taskReport(
  type: string,
  exportableQuorls: QuorlRecord[],
  displayedQuorl?: Id,
  tool?: TmToolRecord,
): ReportOffer<Chosen> {
  const findQuorl = (quorlID?: Id) => exportableQuorls.find(({ ID }) => sameId(ID, quorlID)) ?? exportableQuorls[0]!
  // A tool can have other fields in each hotel.
  const toolIn = (quorlID: Id) => (tool && quorls.getTmToolByKey(tool.key, quorlID)) || tool
  const hasSeveralHotels = quorls.size() > 1
  /** Returns all columns that a hotel has, each with whether it is selected by default. */
  const columnsOf = ({ ID }: QuorlRecord) => defaultColumns(toolIn(ID))
  const columns: ReturnType<typeof defaultColumns> = Object.assign({}, ...exportableQuorls.map(columnsOf))
  return {
    headline: lang.t('Export', 'tasks'),
    formats: ['xlsx', 'csv'],
    staysOpen: true,
    chosen: {
      quorlID: String(findQuorl(displayedQuorl).ID),
      taskType: '',
      period: noPeriod,
      columns: Object.keys(columns).filter(key => columns[key]),
    },
    fields: ({ quorlID }) => [
      hasSeveralHotels && {
        name: 'quorlID',
        type: 'choice',
        label: lang.t('Quorl', 'home'),
        options: exportableQuorls.map(({ ID, name }) => ({ value: String(ID), label: name })),
      },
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
            options: exportColumns(lang, findQuorl(quorlID), toolIn(quorlID)).map(({ key, label }) => ({
              value: key,
              label,
            })),
          },
        ],
      },
    ],
    /** Returns the request for the selected options. It names all columns, each with whether it is exported. */
    request({ quorlID, taskType, period, columns: selectedKeys }) {
      const quorl = findQuorl(quorlID)
      const columnKeys = Object.keys(columnsOf(quorl))
      return {
        path: exportPath(type),
        name: exportName(type, toolIn(quorlID), hasSeveralHotels ? quorl.name : ''),
        body: {
          type: type === 'TASK' ? taskType : type,
          cols: Object.fromEntries(columnKeys.map(key => [key, selectedKeys.includes(key)])),
          ...exportSpan(period, quorl.createTime),
          quorlID: quorl.ID,
        } satisfies TaskExportRequest,
      }
    },
  }
}
