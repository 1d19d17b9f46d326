import type { Id } from '../common.ts'
import type { StatColumn, StatTableName } from './columns.ts'

/** Cleaning and inspection are told in the same way. */
type Work = 'qv' | 'insp'

const as =
  (usual: Partial<StatColumn>) =>
  (uniqueId: number, headerText: string, keys: string | string[], own?: Partial<StatColumn>): StatColumn => ({
    uniqueId,
    headerText,
    keys: [keys].flat(),
    isComparable: 'separate',
    ...usual,
    ...own,
  })

const daily = as({ formula: 'avgOverDays', precision: 2 })
const whole = as({ formula: 'avgOverDays' })
/** Of all hotels of a cluster together, whatever is asked for. */
const overall = as({ formula: 'avgOverDays', perQuorl: false })
const sum = as({})
const added = as({ formula: 'addAvgOverDays', precision: 2 })
const left = as({ formula: 'subtractAvgOverDays', precision: 2 })
const each = as({ formula: 'ratio', precision: 2 })
const share = as({ formula: 'percent' })
const total = as({ formula: 'totalTimeInMinutes', perQuorl: false })
const time = as({ formula: 'averageTimeInMinutes' })
const change = as({ formula: 'avgTimeChangePercent', isComparable: 'combined' })

const alone = { isComparable: false } as const
const cleaning = { group: 'Cleaning' }
const inspection = { group: 'Inspection' }

/** The seconds that something took, and how often. */
const measured = (work: Work) => [`${work}_totalTime_in_progress`, `${work}_total_in_progress`]
const measuredOf = (work: Work, kind: 'checkout' | 'stay') =>
  ['sum', 'count'].map(what => `${work}_avgTime_${kind}_${what}_in_progress`)
const betweenRooms = (work: Work) => [`${work}_sumTimeBetweenRooms`, `${work}_countTimeBetweenRooms`]
const sinceCleaning = ['insp_totalTime_open', 'insp_total_open']
const sinceCheckout = ['qv_avgTime_checkout_sum_open', 'qv_avgTime_checkout_count_open']

/** What was done in all. */
const finished = {
  qv: daily(125, 'Cleanings done', 'qv_countDone'),
  insp: daily(126, 'Inspections done', 'insp_countDone'),
}

/** What inspectors sent back. */
const reworks = daily(10, 'Rework', 'qv_countReworks')

const crews = {
  qv: (uniqueId: number) => overall(uniqueId, 'Cleaners', 'numCleaners'),
  insp: (uniqueId: number) => overall(uniqueId, 'Checkers', 'numInspectors'),
}

/** What became of the day's plan. */
function plans(work: Work, first: number): StatColumn[] {
  const [planned, assigned, done] = ['planned', 'assigned', 'done'].map(stage => `count_${stage}`)
  const sums = (stage: string) => ['planned', stage].map(one => `${work}_routineDetails_sum_${one}`)
  return [
    finished[work],
    crews[work](first),
    daily(first + 1, 'Checkouts', `${work}_checkoutWork_${planned}`, { group: 'Planned' }),
    daily(first + 2, 'Stayovers', `${work}_stayWork_${planned}`, { group: 'Planned' }),
    daily(first + 3, 'Previous day', `${work}_previousDayWork_${planned}`, { group: 'Planned' }),
    daily(first + 4, 'Checkouts', `${work}_checkoutWork_${assigned}`, { group: 'Assigned' }),
    daily(first + 5, 'Stayovers', `${work}_stayWork_${assigned}`, { group: 'Assigned' }),
    daily(first + 6, 'Previous day', `${work}_previousDayWork_${assigned}`, { group: 'Assigned' }),
    share(first + 7, 'Deviation (planned vs. assgined)', sums('assigned')),
    daily(first + 8, 'Checkouts', `${work}_checkoutWork_${done}`, { group: 'Done' }),
    daily(first + 9, 'Stayovers', `${work}_stayWork_${done}`, { group: 'Done' }),
    daily(first + 10, 'Rooms DND', `${work}_dndWork_${done}`, { group: 'Done' }),
    daily(first + 11, 'Previous day', `${work}_previousDayWork_${done}`, { group: 'Done' }),
    share(first + 12, 'Deviation (planned vs. done)', sums('done')),
  ]
}

/** How long it took. */
const times = (work: Work, first: number, all: string, between: string): StatColumn[] => [
  crews[work](first),
  time(first + 1, all, measured(work)),
  time(first + 2, 'Checkout', measuredOf(work, 'checkout')),
  time(first + 3, 'Stayover', measuredOf(work, 'stay')),
  whole(first + 4, 'Measured', `${work}_total_in_progress`),
  time(first + 5, between, betweenRooms(work)),
]

const created = 'TYPE_created_total'
const done = 'TYPE_done_total'
const resolution = ['TYPE_resolutionTime_total', done]

const catalogue: Record<StatTableName, StatColumn[]> = {
  createDoneTableModule: [
    daily(36, 'Created', created),
    sum(37, 'Created', created),
    daily(38, 'Done', done),
    sum(39, 'Done', done),
    time(40, 'Average resolution time', resolution),
    change(41, 'Average resolution time change', resolution),
  ],

  housekeepingTable_1: [
    daily(1, 'Rooms', 'numTotalRooms', alone),
    daily(2, 'Checkouts', 'numCheckout'),
    daily(3, 'Stayovers', 'numStay'),
    daily(4, 'Checkins', 'numCheckin'),
    daily(5, 'To do', 'qv_total_work'),
    daily(6, 'Assigned', 'qv_sumAssignedWorks'),
    daily(7, 'Done', 'qv_countDone'),
    left(8, 'Not done', ['qv_countNotDone', 'qv_countDelay']),
    daily(9, 'Rooms DND', 'qv_countDelay'),
    reworks,
  ],
  housekeepingTable_2: [
    time(11, 'Average cleaning time for checkout', measuredOf('qv', 'checkout')),
    time(12, 'Average cleaning time for stayover', measuredOf('qv', 'stay')),
    time(13, 'Average cleaning time', measured('qv')),
    change(14, '', measured('qv')),
    whole(15, 'Number of measured cleaning times', 'qv_total_in_progress'),
  ],
  housekeepingTable_3: [
    time(16, 'Average time between cleanings', betweenRooms('qv')),
    whole(17, 'Room attendants', 'numCleaners'),
    time(18, 'Average time between cleaning done and inspection started', sinceCleaning),
    time(19, 'Average time between checkout and cleaning started', sinceCheckout),
  ],
  inspectionTable_1: [
    daily(20, 'Rooms', 'numTotalRooms', alone),
    daily(21, 'Checkouts', 'numCheckout'),
    daily(22, 'Stayovers', 'numStay'),
    daily(23, 'Checkins', 'numCheckin'),
    daily(24, 'To do', 'insp_total_work'),
    daily(25, 'Assigned', 'insp_sumAssignedWorks'),
    daily(26, 'Done', 'insp_countDone'),
    left(27, 'Not done', ['insp_countNotDone', 'qv_countDelay', 'insp_countDelay']),
    added(28, 'Rooms DND', ['insp_countDelay', 'qv_countDelay']),
    daily(29, 'In PMS', 'numInspectedRooms'),
    share(30, '', ['numCleanRooms', 'numInspectedRooms']),
  ],
  inspectionTable_2: [
    time(31, 'Average inspection time', measured('insp')),
    change(32, '', measured('insp')),
    whole(33, 'Number of measured inspection times', 'insp_total_in_progress'),
    time(34, 'Average time between inspections', betweenRooms('insp')),
    whole(35, 'Checkers', 'numInspectors'),
  ],

  housekeepingTable_new_1: [
    daily(42, 'Rooms', 'numTotalRooms', alone),
    whole(44, 'Checkouts', 'numCheckout'),
    whole(45, 'Stayovers', 'numStay'),
    whole(46, 'Checkins', 'numCheckin'),
    daily(48, 'Assigned', 'qv_sumAssignedWorks', cleaning),
    daily(49, 'Done', 'qv_countDone', cleaning),
    left(120, 'Not assigned', ['qv_total_work', 'qv_sumAssignedWorks'], cleaning),
    daily(51, 'Rooms DND', 'qv_countDelay', cleaning),
    daily(54, 'Assigned', 'insp_sumAssignedWorks', inspection),
    daily(55, 'Done', 'insp_countDone', inspection),
    left(121, 'Not assigned', ['insp_total_work', 'insp_sumAssignedWorks'], inspection),
    whole(59, 'Cleaners', 'numCleaners'),
    whole(60, 'Checkers', 'numInspectors'),
    time(61, 'Cleaning time', measured('qv')),
    time(62, 'Inspection time', measured('insp')),
    each(122, 'Done per cleaner', ['qv_countDone', 'numCleaners']),
    each(123, 'Done per checker', ['insp_countDone', 'numInspectors']),
  ],
  housekeepingTable_new_2: [...plans('qv', 63), reworks],
  housekeepingTable_new_3: [
    finished.qv,
    ...times('qv', 76, 'All cleanings', 'Average time between cleanings'),
    time(82, 'Average time between checkout and cleaning started', sinceCheckout),
    time(
      124,
      'Average time between assigned & cleaned',
      ['sum', 'count'].map(what => `qv_avgTime_fromAssignmentToDone_${what}`),
    ),
  ],
  housekeepingTable_new_4: plans('insp', 83),
  housekeepingTable_new_5: [
    finished.insp,
    ...times('insp', 96, 'All inspections', 'Average time between inspections'),
    time(102, 'Average time between cleaning done and inspection started', sinceCleaning),
  ],

  activity_table_1: [
    time(103, 'Average cleaning time', ['qv_avgTime_sum_in_progress', 'qv_avgTime_count_in_progress']),
    time(104, 'Average time between cleanings', betweenRooms('qv')),
    total(105, 'Total cleaning time', 'qv_avgTime_sum_in_progress'),
    total(106, 'Total time between cleanings', 'qv_sumTimeBetweenRooms'),
    time(107, 'Average inspection time', ['insp_avgTime_sum_in_progress', 'insp_avgTime_count_in_progress']),
    time(108, 'Average time between inspections', betweenRooms('insp')),
    total(109, 'Total inspection time', 'insp_avgTime_sum_in_progress'),
    total(110, 'Total time between inspections', 'insp_sumTimeBetweenRooms'),
  ],
  credits_table_1: [
    overall(111, 'Assigned', 'credits_allWork_sum'),
    overall(112, 'Completed', 'credits_completedWork_sum'),
    overall(113, 'Departure', 'credits_checkout_sum'),
    overall(114, 'Stayovers', 'credits_stay_sum'),
    overall(115, 'DND', 'credits_dnd_sum'),
  ],

  housekeepingOverviewTableModule: [
    sum(1, 'Rooms cleaned', 'numCleanRooms'),
    sum(2, 'Rooms inspected', 'numInspectedRooms'),
    share(3, 'Inspected', ['numCleanRooms', 'numInspectedRooms']),
  ],
  housekeepingWorkTableModule: [
    sum(1, 'Cleaners', 'numCleaners'),
    sum(2, 'Checkers', 'numInspectors'),
    time(3, 'Average cleaning time', measured('qv')),
    change(4, 'Average cleaning time', measured('qv')),
    time(5, 'Average inspection time', measured('insp')),
    change(6, 'Average inspection time', measured('insp')),
    sum(7, 'Number of measured cleaning times', 'qv_total_in_progress'),
    sum(8, 'Number of measured inspection times', 'insp_total_in_progress'),
  ],

  activeUsersTableModule: [
    sum(1, 'Overall', 'overall', alone),
    sum(2, 'Logged in', 'active', alone),
    sum(3, 'Logged in for last 30 days', 'last30', alone),
    sum(4, 'Logged in for last 7 days', 'last7', alone),
  ],
  activeDevicesTableModule: [
    sum(1, 'Overall', 'overall', alone),
    sum(2, 'Active', 'active', alone),
    sum(3, 'Active in last 30 days', 'last30', alone),
    sum(4, 'Active in last 7 days', 'last7', alone),
  ],
  taskCompletionTableModule: [
    sum(1, 'Checkpoints', 'total', alone),
    share(2, 'Average completion', ['total', 'done'], alone),
  ],
}

/** Those that show a day's average or, as it is usual, the total of all days. */
const withTotals = /^housekeepingTable_new|^activity|^credits/

export interface ColumnSettings {
  /** What the keys of a kind of entry begin with: "REPAIR", "GUEST", "TASKS" or a tool's `v2_tasks_type`. */
  type?: string
  perQuorl?: boolean
  showAverage?: boolean
  /** Those of housekeeping: each has its credits. */
  labels?: { ID: Id; name: string }[]
}

export function columnsOf(table: StatTableName, settings: ColumnSettings = {}): StatColumn[] {
  const { type = '', perQuorl = false, showAverage = false, labels = [] } = settings
  const forceTotal = withTotals.test(table) && !showAverage
  const ofLabels = labels
    .toSorted((one, other) => Number(one.ID) - Number(other.ID))
    .map(({ ID, name }) => overall(1000 + Number(ID), name, `label_${name}_credits_sum`, { hideIfNoData: true }))
  return [...catalogue[table], ...(table === 'credits_table_1' ? ofLabels : [])].map(column => ({
    ...column,
    keys: column.keys.map(key => key.replace(/^TYPE/, () => type)),
    perQuorl: perQuorl && column.perQuorl !== false,
    forceTotal: forceTotal && column.keys[0] !== 'numTotalRooms',
  }))
}

/** The texts of all headings, for the catalogs. */
export const columnWords = [
  ...new Set(
    Object.values(catalogue).flatMap(columns => columns.flatMap(({ headerText, group = '' }) => [headerText, group])),
  ),
].filter(Boolean)
