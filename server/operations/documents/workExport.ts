import type { Id } from '../../../api/common.ts'
import type { WorkFlag } from '../../../api/operations/works/records.ts'
import type { Flavour } from '../../../api/operations/works/rooms.ts'
import { createFormatter, type Formatter } from '../../core/org/formatter.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { idSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import type { Texts } from '../../core/texts.ts'
import { withDateSpan, tableOf, type Column, type TableReport } from '../../entries/reports/report.ts'
import { periodSchema, requireDays, type RequestedPeriod } from '../requestedDays.ts'
import { flavourSchema, requireWorkAccess } from '../works/openWork.ts'
import { conditionsOf } from '../works/records.ts'
import { minutesOf, worksBetween, type ReportedWork } from './pastWorks.ts'
import { wordingOf } from './wording.ts'

interface ExportFilters extends RequestedPeriod {
  selectedQuorl: Id
  group?: string
  basicSettingsType?: Flavour
}

interface Row {
  work: ReportedWork
  formatter: Formatter
}

/** Exports the work that was done in rooms or on machines. */
export const workExport: TableReport<ExportFilters> = {
  type: 'workGroupExport',
  caption: ({ t }) => t('Work Group Report', 'housekeeping'),
  group: 'housekeeping',
  rightModule: 'housekeeping',
  parameterSchema: objectSchema(
    { selectedQuorl: idSchema, ...periodSchema },
    { group: stringSchema(100), basicSettingsType: flavourSchema },
  ),
  scheduledParameters: withDateSpan,
  quorls: (_reader, { selectedQuorl }) => [Number(selectedQuorl)],
  table(reader, { selectedQuorl, fromDate, toDate, group, basicSettingsType }) {
    const { server, texts } = reader
    const flavour = basicSettingsType ?? 'housekeeping'
    const quorlID = requireWorkAccess(reader, selectedQuorl, flavour, 'readAll')
    const [firstDay, lastDay] = requireDays(fromDate, toDate, 5)
    const wording = wordingOf(server.db, quorlID, flavour, texts)
    const routines = wording.routines.filter(({ stepGroup }) => !group || stepGroup === group)
    const routineIDs = new Set(routines.map(({ ID }) => ID))

    const timezone = timezoneOfQuorl(server.db, quorlID)

    async function* loadRows() {
      for await (const { works } of worksBetween(server.db, quorlID, flavour, firstDay, lastDay)) {
        const formatter = createFormatter(server.db, { people: works.map(work => work.userID ?? 0) }, texts, timezone)
        yield works.filter(work => routineIDs.has(work.routineID)).map(work => ({ work, formatter }))
      }
    }
    return tableOf(columnsOf(flavour, wording, texts), loadRows())
  },
}

function columnsOf(flavour: Flavour, wording: ReturnType<typeof wordingOf>, { t }: Texts): Column<Row>[] {
  const roomColumns: Column<Row>[] = [
    { label: t('Room', 'housekeeping'), width: 12, cell: ({ work }) => work.unit },
    { label: t('Type', 'housekeeping'), cell: ({ work }) => wording.routine(work) },
    {
      label: t('Reservations', 'housekeeping'),
      cell: ({ work }) => conditionsOf(work).map(wording.condition).join(', '),
    },
  ]
  const machineColumns: Column<Row>[] = [
    { label: t('Asset', 'asset'), width: 32, cell: ({ work }) => work.unit },
    { label: t('Task', 'housekeeping'), width: 32, cell: ({ work }) => work.task },
  ]

  function stateOf(work: ReportedWork): string {
    const flags = work.flags.split(',') as WorkFlag[]
    return wording.state({ ...work, flags, isUninspected: !work.isFollowed })
  }

  return [
    { label: t('Day', 'tasks'), width: 12, cell: ({ work }) => ({ day: work.day }) },
    ...(flavour === 'ppm' ? machineColumns : roomColumns),
    { label: t('State', 'tasks'), width: 22, cell: ({ work }) => stateOf(work) },
    { label: t('Name', 'members'), width: 24, cell: ({ work, formatter }) => formatter.person(work.userID ?? 0) },
    { label: t('Start', 'tasks'), cell: ({ work, formatter }) => formatter.toLocalDate(work.startTime ?? 0) },
    { label: t('End', 'tasks'), cell: ({ work, formatter }) => formatter.toLocalDate(work.endTime ?? 0) },
    { label: t('Minutes', 'housekeeping'), width: 9, cell: ({ work }) => minutesOf(work) },
    { label: t('Credits', 'housekeeping'), width: 9, cell: ({ work }) => work.credits },
  ]
}
