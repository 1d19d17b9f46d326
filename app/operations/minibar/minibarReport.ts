/*
 * Describes the minibar report for the report dialog: its form fields, formats, download request
 * and, where permitted, its schedule. The selection made in the form flows through `placeParams`
 * into both the request and the schedule, so they agree on the place. Room options load in the
 * background and fill the form when they arrive.
 */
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
import type { FieldOption } from '@/ui/forms/formFields.ts'
import type { ChosenPeriod } from '@/ui/inputs/PeriodInput.vue'
import type { Answer, Id } from '@api/common.ts'
import type { MinibarReport } from '@api/operations/minibar.ts'
import type { WorkUnit } from '@api/operations/works/rooms.ts'
import { shallowRef, type ShallowRef } from 'vue'

interface Selection {
  kind: MinibarReport
  unitID: string
  period: ChosenPeriod
}

/**
 * The last part of the server path for each kind. The `Record` type makes the compiler demand an
 * entry when a kind is added.
 */
const paths: Record<MinibarReport, string> = {
  allRoomCharges: 'allRoomChargesReport',
  roomCharges: 'roomChargesReport',
  minibarUsageStats: 'statsReport',
}

/** Returns options to select a room. Empty until the rooms are loaded. */
function loadRoomOptions(quorlID: Id): Readonly<ShallowRef<FieldOption<string>[]>> {
  // A shallow ref notices only a new array, so `apply` replaces the list instead of adding to it.
  const options = shallowRef<FieldOption<string>[]>([])
  const response = ajax('housekeeping/workUnits.json').postc<Answer & { workUnits?: WorkUnit[] }>({ quorlID })
  // This can run twice, first with the cached and then with the fresh answer; the second replaces
  // the first.
  function apply({ workUnits = [] }: { workUnits?: WorkUnit[] }) {
    const rooms = workUnits.filter(({ roomType, type }) => roomType === 'room' && type === 'location')
    // IDs become text because `unitID` in the selection is text, with '' for no room.
    options.value = rooms.map(({ ID, name }) => ({ value: String(ID), label: name }))
  }
  void applyCachedThenFresh(response, apply, () => undefined)
  return options
}

/** Report on what was taken from minibars, as a PDF or a table. */
export function minibarReport(quorlID: Id): ReportOffer<Selection> {
  // Don't wait for the rooms: only one of the reports has a field to select a room.
  const roomOptions = loadRoomOptions(quorlID)

  /** Returns the parameters for the hotel or the room. */
  function placeParams({ kind, unitID }: Selection): Record<string, string> {
    const params = { quorlID: String(quorlID) }
    // The selection can still hold a room that was picked before the user switched to another
    // kind, so the room is passed on for `roomCharges` only.
    return kind === 'roomCharges' ? { ...params, unitID } : params
  }

  return {
    headline: lang.t('Minibar report', 'housekeeping'),
    formats: ['pdf', 'xlsx', 'csv'],
    print: { kind: 'minibar', quorlID },
    chosen: { kind: 'allRoomCharges', unitID: '', period: noPeriod },
    // The fields depend on the chosen kind: the entry for the room is false unless the report is
    // about one room.
    fields: ({ kind }) => [
      {
        name: 'kind',
        type: 'radio',
        label: lang.t('What is it about?', 'home'),
        options: [
          { value: 'allRoomCharges', label: lang.t('Charges for all rooms', 'housekeeping') },
          { value: 'roomCharges', label: lang.t('Charges for one room', 'housekeeping') },
          { value: 'minibarUsageStats', label: lang.t('What guests take most', 'housekeeping') },
        ],
      },
      kind === 'roomCharges' && {
        name: 'unitID',
        type: 'choice',
        label: lang.t('Room', 'housekeeping'),
        required: true,
        options: roomOptions.value,
      },
      { name: 'period', type: 'period', label: lang.t('Timespan:', 'tasks'), check: needsDays },
    ],
    schedule: canScheduleReports('minibar', quorlID)
      ? (selection, format) => ({
          reportType: `mb_${selection.kind}${format === 'pdf' ? 'PDF' : 'Export'}`,
          quorlID,
          meta: { filters: { ...placeParams(selection), ...scheduledDaysOf(selection.period) } },
        })
      : undefined,
    // A PDF has its parameters in the query string, while tables send them in a body along with
    // the format. For `roomCharges` as xlsx, the path is `minibar/roomChargesReport/export` and
    // the name `roomChargesReport`.
    request(selection, format) {
      const { kind, period } = selection
      const path = `minibar/${paths[kind]}`
      const params = { ...daysOf(period), ...placeParams(selection) }
      if (format === 'pdf') return { path: `${path}/pdf?${new URLSearchParams(params)}` }
      return { path: `${path}/export`, name: `${kind}Report`, body: { ...params, reportType: format } }
    },
  }
}
