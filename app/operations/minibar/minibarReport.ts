import { ajax } from '@/core/requests/ajax.ts'
import { applyCachedThenFresh } from '@/core/requests/cachedResponse.ts'
import {
  daysOf,
  scheduledDaysOf,
  canScheduleReports,
  needsDays,
  noPeriod,
  type ReportOffer,
} from '@/entries/reports/reportOffer.ts'
import { lang } from '@/i18n/lang.ts'
import type { ChosenPeriod } from '@/ui/inputs/PeriodInput.vue'
import type { Answer, Id } from '@api/common.ts'
import type { MinibarReport } from '@api/operations/minibar.ts'
import type { WorkUnit } from '@api/operations/works/rooms.ts'
import { shallowRef } from 'vue'

interface Chosen {
  kind: MinibarReport
  unitID: string
  period: ChosenPeriod
}

const paths: Record<MinibarReport, string> = {
  allRoomCharges: 'allRoomChargesReport',
  roomCharges: 'roomChargesReport',
  minibarUsageStats: 'statsReport',
}

/** Report on what was taken from minibars, as a PDF or a table. */
export function minibarReport(quorlID: Id): ReportOffer<Chosen> {
  const units = shallowRef<WorkUnit[]>([])
  const response = ajax('housekeeping/workUnits.json').postc<Answer & { workUnits?: WorkUnit[] }>({ quorlID })
  const take = (answer: { workUnits?: WorkUnit[] }) => void (units.value = answer.workUnits ?? [])
  // Don't wait for the rooms: only one of the reports has a field to select a room, which is empty until they are
  // loaded.
  void applyCachedThenFresh(response, take, () => undefined)
  const rooms = () =>
    units.value
      .filter(({ roomType, type }) => roomType === 'room' && type === 'location')
      .map(({ ID, name }) => ({ value: String(ID), label: name }))

  const aboutOf = (kind: MinibarReport, unitID: string) => ({
    quorlID: String(quorlID),
    ...(kind === 'roomCharges' && { unitID }),
  })

  return {
    headline: lang.t('Minibar report', 'housekeeping'),
    formats: ['pdf', 'xlsx', 'csv'],
    print: { kind: 'minibar', quorlID },
    chosen: { kind: 'allRoomCharges', unitID: '', period: noPeriod },
    fields: ({ kind }) => [
      {
        name: 'kind',
        type: 'radio',
        label: lang.t('What is it about?', 'home'),
        options: [
          { value: 'allRoomCharges', label: lang.t('Charges for all rooms', 'housekeeping') },
          { value: 'roomCharges', label: lang.t('Charges for one room', 'housekeeping') },
          { value: 'minibarUsageStats', label: lang.t('What is taken most', 'housekeeping') },
        ],
      },
      kind === 'roomCharges' && {
        name: 'unitID',
        type: 'choice',
        label: lang.t('Room', 'housekeeping'),
        required: true,
        options: rooms(),
      },
      { name: 'period', type: 'period', label: lang.t('Timespan:', 'tasks'), check: needsDays },
    ],
    schedule: canScheduleReports('minibar', quorlID)
      ? ({ kind, unitID, period }, format) => ({
          reportType: `mb_${kind}${format === 'pdf' ? 'PDF' : 'Export'}`,
          quorlID,
          meta: { filters: { ...aboutOf(kind, unitID), ...scheduledDaysOf(period) } },
        })
      : undefined,
    request({ kind, unitID, period }, format) {
      const params = { ...daysOf(period), ...aboutOf(kind, unitID) }
      const path = `minibar/${paths[kind]}`
      return format === 'pdf'
        ? { path: `${path}/pdf?${new URLSearchParams(params)}` }
        : { path: `${path}/export`, name: `${kind}Report`, body: { ...params, reportType: format } }
    },
  }
}
