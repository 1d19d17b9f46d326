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

/** Export of a hotel's entries as a table: by default of the displayed hotel, if possible, else of the user's own. */
export function taskReport(type: string, places: QuorlRecord[], shown?: Id, tool?: TmToolRecord): ReportOffer<Chosen> {
  const placeOf = (quorlID?: Id) => places.find(({ ID }) => sameId(ID, quorlID)) ?? places[0]!
  const toolIn = (quorlID: Id) => (tool && quorls.getTmToolByKey(tool.key, quorlID)) || tool
  const hasSeveral = quorls.size() > 1
  const columnsOf = ({ ID }: QuorlRecord) => defaultColumns(toolIn(ID))
  const columns: ReturnType<typeof defaultColumns> = Object.assign({}, ...places.map(columnsOf))
  return {
    headline: lang.t('Export', 'tasks'),
    formats: ['xlsx', 'csv'],
    staysOpen: true,
    chosen: {
      quorlID: String(placeOf(shown).ID),
      taskType: '',
      period: noPeriod,
      columns: Object.keys(columns).filter(key => columns[key]),
    },
    fields: ({ quorlID }) => [
      hasSeveral && {
        name: 'quorlID',
        type: 'choice',
        label: lang.t('Quorl', 'home'),
        options: places.map(({ ID, name }) => ({ value: String(ID), label: name })),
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
            options: exportColumns(lang, placeOf(quorlID), toolIn(quorlID)).map(({ key, label }) => ({
              value: key,
              label,
            })),
          },
        ],
      },
    ],
    request({ quorlID, taskType, period, columns: chosen }) {
      const quorl = placeOf(quorlID)
      return {
        path: exportPath(type),
        name: exportName(type, toolIn(quorlID), hasSeveral ? quorl.name : ''),
        body: {
          type: type === 'TASK' ? taskType : type,
          cols: Object.fromEntries(Object.keys(columnsOf(quorl)).map(key => [key, chosen.includes(key)])),
          ...exportSpan(period, quorl.createTime),
          quorlID: quorl.ID,
        } satisfies TaskExportRequest,
      }
    },
  }
}
