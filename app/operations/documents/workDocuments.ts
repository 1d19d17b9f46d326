import { fixedDateText, toSeconds } from '@/core/time/dateTexts.ts'
import { dayToDate } from '@/core/time/dates.ts'
import { people } from '@/core/people/people.ts'
import { reportModal } from '@/entries/reports/reportModal.ts'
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
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Id } from '@api/common.ts'
import type { Day } from '@api/time/days.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import type { Routine } from '@api/operations/works/settings.ts'
import { mdiFilePdfBox, mdiPoll, mdiTableArrowDown } from '@mdi/js'

/** The content of an overview for which documents are created: the day, the hotel and the workflows. */
export interface PrintedDay {
  day: Day
  quorlID: Id
  flavour: Flavour
  /** Key of the group of workflows that the overview shows. */
  group: string
  routines: Routine[]
  /** Users who have work on this day. */
  userIDs: Id[]
}

/** Returns options to select one of these users, sorted by name. */
function userOptions(userIDs: Id[]): FieldOption<string>[] {
  const options = userIDs.map(ID => ({
    value: String(ID),
    label: lang.list([people.fromName(ID), people.distinguishingText(ID)]),
  }))
  return options.sort((a, b) => lang.compare(a.label, b.label))
}

/** Returns the options for a PDF with the day's work: all of it, or only that of one user, workflow or kind of room. */
function workList({ day, quorlID, flavour, group, routines, userIDs }: PrintedDay): ReportOffer {
  const allOption = { value: '', label: lang.t('All', 'housekeeping') }
  return {
    headline: lang.t('PDF Options', 'pdf'),
    formats: ['pdf'],
    print: { kind: 'works', quorlID },
    chosen: { userID: '', routineID: '', roomType: '' },
    fields: () => [
      userIDs.length > 1 && {
        name: 'userID',
        type: 'choice',
        label: lang.t('Person', 'housekeeping'),
        options: [allOption, ...userOptions(userIDs)],
      },
      routines.length > 1 && {
        name: 'routineID',
        type: 'choice',
        label: lang.t('Workflow', 'housekeeping'),
        options: [allOption, ...routines.map(({ ID, name }) => ({ value: String(ID), label: name }))],
      },
      flavour === 'housekeeping' && {
        name: 'roomType',
        type: 'choice',
        label: lang.t('Rooms', 'housekeeping'),
        options: [
          allOption,
          { value: 'room', label: lang.t('Guest rooms', 'housekeeping') },
          { value: 'commonArea', label: lang.t('Common areas', 'housekeeping') },
        ],
      },
    ],
    request({ userID, routineID, roomType }) {
      const query = new URLSearchParams({
        day: fixedDateText(dayToDate(day)),
        routineGroup: group,
        quorlID: String(quorlID),
      })
      if (userID) query.set('userID', userID)
      if (routineID) query.set('routineID', routineID)
      if (roomType) query.set('roomType', roomType)
      return { path: `housekeeping/allocatedWork/pdf?${query}` }
    },
  }
}

/** Creates a PDF that shows how much each user has done, on the selected day or in a period. */
function dayReport({ day, quorlID }: PrintedDay): ReportOffer<{ period: ChosenPeriod }> {
  const shownDay = toSeconds(dayToDate(day))
  return {
    headline: lang.t('PDF Options', 'pdf'),
    formats: ['pdf'],
    print: { kind: 'workDays', quorlID },
    chosen: { period: { name: 'custom', from: shownDay, to: shownDay } },
    fields: () => [{ name: 'period', type: 'period', label: lang.t('Timespan:', 'tasks'), check: needsDays }],
    request({ period }) {
      const { fromDate, toDate } = daysOf(period)
      const query = new URLSearchParams({ startDate: fromDate, endDate: toDate, quorlID: String(quorlID) })
      return { path: `housekeeping/workDayReportPdf?${query}` }
    },
  }
}

/** Returns the options to export the works in a period as a table. */
function workTable({ quorlID, flavour, group }: PrintedDay): ReportOffer<{ period: ChosenPeriod }> {
  const filters = { selectedQuorl: quorlID, basicSettingsType: flavour, group }
  return {
    headline: lang.t('Export work', 'housekeeping'),
    formats: ['xlsx', 'csv'],
    chosen: { period: noPeriod },
    fields: () => [{ name: 'period', type: 'period', label: lang.t('Timespan:', 'tasks'), check: needsDays }],
    schedule: canScheduleReports('housekeeping', quorlID)
      ? ({ period }) => ({
          reportType: 'workGroupExport',
          quorlID,
          meta: { filters: { ...filters, ...scheduledDaysOf(period) } },
        })
      : undefined,
    request: ({ period }) => ({
      path: 'qvStatistic/export',
      name: lang.t('Work Group Report', 'housekeeping'),
      body: { ...filters, ...daysOf(period) },
    }),
  }
}

/** Returns the menu items with which managers create documents from the overview. */
export function documentsMenu(shownDay: PrintedDay): MoreItem[] {
  const listItem: MoreItem = {
    text: lang.t('Print lists', 'housekeeping'),
    icon: mdiFilePdfBox,
    run: () => reportModal.open(workList(shownDay)),
  }
  const exportItem: MoreItem = {
    text: lang.t('Export', 'housekeeping'),
    icon: mdiTableArrowDown,
    run: () => reportModal.open(workTable(shownDay)),
  }
  if (shownDay.flavour !== 'housekeeping') return [listItem, exportItem]
  const dayReportItem: MoreItem = {
    text: lang.t('Work day report', 'housekeeping'),
    icon: mdiPoll,
    run: () => reportModal.open(dayReport(shownDay)),
  }
  return [listItem, dayReportItem, exportItem]
}
