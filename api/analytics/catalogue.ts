/*
 * Defines the columns of each analytics table and adapts them to a request. Small factories made
 * by `columnType` preset the formula, precision and comparison mode, and the catalogue calls them
 * once, when the module loads. `columnsOf` then picks a table's list, appends label columns for
 * credits and returns copies with the metric keys and the two averaging flags filled in, so the
 * shared column objects stay unchanged between requests. `columnWords` reads the headings from the
 * same catalogue, before any labels are added.
 */
import type { Id } from '../common.ts'
import type { StatColumn, StatTableName } from './columns.ts'

/** Prefix of the metrics' keys: cleaning and inspection have the same metrics. */
type WorkPrefix = 'qv' | 'insp'

/**
 * Takes the defaults first and returns a factory for single columns. Later spreads win: overrides
 * beat the defaults, which beat "separate", so `timeChange` columns become "combined".
 * `[keys].flat()` turns one key into a list and copies a given list, so columns built from the
 * same constant don't share an array.
 */
const columnType =
  (defaults: Partial<StatColumn>) =>
  (uniqueId: number, headerText: string, keys: string | string[], overrides?: Partial<StatColumn>): StatColumn => ({
    uniqueId,
    headerText,
    keys: [keys].flat(),
    isComparable: 'separate',
    ...defaults,
    ...overrides,
  })

/**
 * Precision counts significant digits: 45 in 30 days shows 1.5 here, but 2 with `dailyWhole`.
 */
const daily = columnType({ formula: 'avgOverDays', precision: 2 })
const dailyWhole = columnType({ formula: 'avgOverDays' })
/** Always the total of a cluster's hotels, even if averages per hotel are requested. */
const overall = columnType({ formula: 'avgOverDays', perQuorl: false })
/**
 * Has no formula, so `calculate` returns the first value as it is: neither `forceTotal` nor
 * `perQuorl` divides it.
 */
const sum = columnType({})
const dailySum = columnType({ formula: 'addAvgOverDays', precision: 2 })
/**
 * Subtracts all further keys from the first, so their order matters. Each value is rounded before
 * the subtraction, to match the `daily` columns beside it: 100 and 50 in 30 days give 3.3 - 1.7 =
 * 1.6, where the exact difference would show 1.7.
 */
const dailyDifference = columnType({ formula: 'subtractAvgOverDays', precision: 2 })
/**
 * Divides the first key by the second, after averaging and rounding both. The precision applies to
 * these two numbers, while the result is whole. Without it, 12 days worked in a range of 30 would
 * round from 0.4 to 0, and 240 cleanings would give no result instead of 8 / 0.4 = 20.
 */
const ratio = columnType({ formula: 'ratio', precision: 2 })
/**
 * Expects the whole first and the part second: 40 and 30 give 75. If the whole is 0, there is no
 * result.
 */
const percentage = columnType({ formula: 'percent' })
/**
 * Expects seconds: 7200 in 2 days show 60 minutes per day, or 120 if the total is forced.
 */
const totalTime = columnType({ formula: 'totalTimeInMinutes', perQuorl: false })
/**
 * Expects the summed seconds first and their count second: 5400 and 3 give 30 minutes. Swapped
 * keys would give a wrong number without any error.
 */
const averageTime = columnType({ formula: 'averageTimeInMinutes' })
/**
 * Takes the same pair of keys as `averageTime`, but needs the values of both date ranges for one
 * number, hence "combined".
 */
const timeChange = columnType({ formula: 'avgTimeChangePercent', isComparable: 'combined' })

/**
 * `as const` keeps the type `false`. Widened to boolean, it would not fit `isComparable`, which
 * doesn't accept true.
 */
const notComparable = { isComparable: false } as const
const cleaning = { group: 'Cleaning' }
const inspection = { group: 'Inspection' }

/** Keys of the summed seconds and of the number of measurements. */
const durationKeys = (work: WorkPrefix) => [`${work}_totalTime_in_progress`, `${work}_total_in_progress`]
/**
 * For "qv" and "checkout" this gives `qv_avgTime_checkout_sum_in_progress` and
 * `qv_avgTime_checkout_count_in_progress`, in the order that `averageTime` needs.
 */
const durationKeysFor = (work: WorkPrefix, kind: 'checkout' | 'stay') =>
  ['sum', 'count'].map(what => `${work}_avgTime_${kind}_${what}_in_progress`)
const betweenRooms = (work: WorkPrefix) => [`${work}_sumTimeBetweenRooms`, `${work}_countTimeBetweenRooms`]
const sinceCleaning = ['insp_totalTime_open', 'insp_total_open']
const sinceCheckout = ['qv_avgTime_checkout_sum_open', 'qv_avgTime_checkout_count_open']

/** Completed works. */
const finished = {
  qv: daily(125, 'Cleanings done', 'qv_countDone'),
  insp: daily(126, 'Inspections done', 'insp_countDone'),
}

/** Rooms that inspectors sent back. */
const reworks = daily(10, 'Rework', 'qv_countReworks')

/**
 * Functions rather than finished columns, because each table gives this column its own ID: 63 and
 * 76 for cleaners, 83 and 96 for checkers.
 */
const staffColumns = {
  qv: (uniqueId: number) => overall(uniqueId, 'Cleaners', 'numCleaners'),
  insp: (uniqueId: number) => overall(uniqueId, 'Checkers', 'numInspectors'),
}

/** Columns that compare planned, assigned and completed work. */
function plans(work: WorkPrefix, first: number): StatColumn[] {
  // The names follow the order of the list, so both must change together. Each holds a key's
  // ending, such as `count_planned`; `done` hides the module's constant of that name in here.
  const [planned, assigned, done] = ['planned', 'assigned', 'done'].map(stage => `count_${stage}`)
  // Planned work comes first because `percentage` takes the first key as 100 percent: 40 planned
  // and 30 assigned show 75.
  const sums = (stage: string) => ['planned', stage].map(one => `${work}_routineDetails_sum_${one}`)
  // The IDs run from `first` to `first + 12`, which takes up 63 to 75 for cleaning and 83 to 95
  // for inspection. Stored schedules refer to them, so a new column needs an unused ID and must
  // not shift the others.
  return [
    finished[work],
    staffColumns[work](first),
    daily(first + 1, 'Checkouts', `${work}_checkoutWork_${planned}`, { group: 'Planned' }),
    daily(first + 2, 'Stayovers', `${work}_stayWork_${planned}`, { group: 'Planned' }),
    daily(first + 3, 'Previous day', `${work}_previousDayWork_${planned}`, { group: 'Planned' }),
    daily(first + 4, 'Checkouts', `${work}_checkoutWork_${assigned}`, { group: 'Assigned' }),
    daily(first + 5, 'Stayovers', `${work}_stayWork_${assigned}`, { group: 'Assigned' }),
    daily(first + 6, 'Previous day', `${work}_previousDayWork_${assigned}`, { group: 'Assigned' }),
    percentage(first + 7, 'Deviation (planned vs. assgined)', sums('assigned')),
    daily(first + 8, 'Checkouts', `${work}_checkoutWork_${done}`, { group: 'Done' }),
    daily(first + 9, 'Stayovers', `${work}_stayWork_${done}`, { group: 'Done' }),
    daily(first + 10, 'Rooms DND', `${work}_dndWork_${done}`, { group: 'Done' }),
    daily(first + 11, 'Previous day', `${work}_previousDayWork_${done}`, { group: 'Done' }),
    percentage(first + 12, 'Deviation (planned vs. done)', sums('done')),
  ]
}

/** Columns for durations. */
const times = (work: WorkPrefix, first: number, all: string, between: string): StatColumn[] => [
  staffColumns[work](first),
  averageTime(first + 1, all, durationKeys(work)),
  averageTime(first + 2, 'Checkout', durationKeysFor(work, 'checkout')),
  averageTime(first + 3, 'Stayover', durationKeysFor(work, 'stay')),
  dailyWhole(first + 4, 'Measured', `${work}_total_in_progress`),
  averageTime(first + 5, between, betweenRooms(work)),
]

/**
 * `columnsOf` replaces TYPE at the start of a key with the requested type: "REPAIR" gives
 * `REPAIR_created_total`.
 */
const created = 'TYPE_created_total'
const done = 'TYPE_done_total'
/**
 * The number of completed entries is the divisor of the average, so without completions there is
 * no result.
 */
const resolution = ['TYPE_resolutionTime_total', done]

/**
 * The record type demands an entry for each table name. Order matters within a table: a column
 * with an empty heading continues the name of the one before it, as 14 does after 13. IDs must be
 * unique within a table but may recur in others, and shared columns such as `reworks` keep theirs.
 */
const catalogue: Record<StatTableName, StatColumn[]> = {
  createDoneTableModule: [
    daily(36, 'Created', created),
    sum(37, 'Created', created),
    daily(38, 'Done', done),
    sum(39, 'Done', done),
    averageTime(40, 'Average resolution time', resolution),
    timeChange(41, 'Average resolution time change', resolution),
  ],

  housekeepingTable_1: [
    daily(1, 'Rooms', 'numTotalRooms', notComparable),
    daily(2, 'Checkouts', 'numCheckout'),
    daily(3, 'Stayovers', 'numStay'),
    daily(4, 'Checkins', 'numCheckin'),
    daily(5, 'To do', 'qv_total_work'),
    daily(6, 'Assigned', 'qv_sumAssignedWorks'),
    daily(7, 'Done', 'qv_countDone'),
    dailyDifference(8, 'Not done', ['qv_countNotDone', 'qv_countDelay']),
    daily(9, 'Rooms DND', 'qv_countDelay'),
    reworks,
  ],
  housekeepingTable_2: [
    averageTime(11, 'Average cleaning time for checkout', durationKeysFor('qv', 'checkout')),
    averageTime(12, 'Average cleaning time for stayover', durationKeysFor('qv', 'stay')),
    averageTime(13, 'Average cleaning time', durationKeys('qv')),
    timeChange(14, '', durationKeys('qv')),
    dailyWhole(15, 'Number of measured cleaning times', 'qv_total_in_progress'),
  ],
  housekeepingTable_3: [
    averageTime(16, 'Average time between cleanings', betweenRooms('qv')),
    dailyWhole(17, 'Room attendants', 'numCleaners'),
    averageTime(18, 'Average time between cleaning done and inspection started', sinceCleaning),
    averageTime(19, 'Average time between checkout and cleaning started', sinceCheckout),
  ],
  inspectionTable_1: [
    daily(20, 'Rooms', 'numTotalRooms', notComparable),
    daily(21, 'Checkouts', 'numCheckout'),
    daily(22, 'Stayovers', 'numStay'),
    daily(23, 'Checkins', 'numCheckin'),
    daily(24, 'To do', 'insp_total_work'),
    daily(25, 'Assigned', 'insp_sumAssignedWorks'),
    daily(26, 'Done', 'insp_countDone'),
    dailyDifference(27, 'Not done', ['insp_countNotDone', 'qv_countDelay', 'insp_countDelay']),
    dailySum(28, 'Rooms DND', ['insp_countDelay', 'qv_countDelay']),
    daily(29, 'In PMS', 'numInspectedRooms'),
    percentage(30, '', ['numCleanRooms', 'numInspectedRooms']),
  ],
  inspectionTable_2: [
    averageTime(31, 'Average inspection time', durationKeys('insp')),
    timeChange(32, '', durationKeys('insp')),
    dailyWhole(33, 'Number of measured inspection times', 'insp_total_in_progress'),
    averageTime(34, 'Average time between inspections', betweenRooms('insp')),
    dailyWhole(35, 'Checkers', 'numInspectors'),
  ],

  housekeepingTable_new_1: [
    daily(42, 'Rooms', 'numTotalRooms', notComparable),
    dailyWhole(44, 'Checkouts', 'numCheckout'),
    dailyWhole(45, 'Stayovers', 'numStay'),
    dailyWhole(46, 'Checkins', 'numCheckin'),
    daily(48, 'Assigned', 'qv_sumAssignedWorks', cleaning),
    daily(49, 'Done', 'qv_countDone', cleaning),
    dailyDifference(120, 'Not assigned', ['qv_total_work', 'qv_sumAssignedWorks'], cleaning),
    daily(51, 'Rooms DND', 'qv_countDelay', cleaning),
    daily(54, 'Assigned', 'insp_sumAssignedWorks', inspection),
    daily(55, 'Done', 'insp_countDone', inspection),
    dailyDifference(121, 'Not assigned', ['insp_total_work', 'insp_sumAssignedWorks'], inspection),
    dailyWhole(59, 'Cleaners', 'numCleaners'),
    dailyWhole(60, 'Checkers', 'numInspectors'),
    averageTime(61, 'Cleaning time', durationKeys('qv')),
    averageTime(62, 'Inspection time', durationKeys('insp')),
    ratio(122, 'Done per cleaner', ['qv_countDone', 'numCleaners']),
    ratio(123, 'Done per checker', ['insp_countDone', 'numInspectors']),
  ],
  housekeepingTable_new_2: [...plans('qv', 63), reworks],
  housekeepingTable_new_3: [
    finished.qv,
    ...times('qv', 76, 'All cleanings', 'Average time between cleanings'),
    averageTime(82, 'Average time between checkout and cleaning started', sinceCheckout),
    averageTime(
      124,
      'Average time between assigned & cleaned',
      ['sum', 'count'].map(what => `qv_avgTime_fromAssignmentToDone_${what}`),
    ),
  ],
  housekeepingTable_new_4: plans('insp', 83),
  housekeepingTable_new_5: [
    finished.insp,
    ...times('insp', 96, 'All inspections', 'Average time between inspections'),
    averageTime(102, 'Average time between cleaning done and inspection started', sinceCleaning),
  ],

  activity_table_1: [
    averageTime(103, 'Average cleaning time', ['qv_avgTime_sum_in_progress', 'qv_avgTime_count_in_progress']),
    averageTime(104, 'Average time between cleanings', betweenRooms('qv')),
    totalTime(105, 'Total cleaning time', 'qv_avgTime_sum_in_progress'),
    totalTime(106, 'Total time between cleanings', 'qv_sumTimeBetweenRooms'),
    averageTime(107, 'Average inspection time', ['insp_avgTime_sum_in_progress', 'insp_avgTime_count_in_progress']),
    averageTime(108, 'Average time between inspections', betweenRooms('insp')),
    totalTime(109, 'Total inspection time', 'insp_avgTime_sum_in_progress'),
    totalTime(110, 'Total time between inspections', 'insp_sumTimeBetweenRooms'),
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
    percentage(3, 'Inspected', ['numCleanRooms', 'numInspectedRooms']),
  ],
  housekeepingWorkTableModule: [
    sum(1, 'Cleaners', 'numCleaners'),
    sum(2, 'Checkers', 'numInspectors'),
    averageTime(3, 'Average cleaning time', durationKeys('qv')),
    timeChange(4, 'Average cleaning time', durationKeys('qv')),
    averageTime(5, 'Average inspection time', durationKeys('insp')),
    timeChange(6, 'Average inspection time', durationKeys('insp')),
    sum(7, 'Number of measured cleaning times', 'qv_total_in_progress'),
    sum(8, 'Number of measured inspection times', 'insp_total_in_progress'),
  ],

  activeUsersTableModule: [
    sum(1, 'Overall', 'overall', notComparable),
    sum(2, 'Logged in', 'active', notComparable),
    sum(3, 'Logged in for last 30 days', 'last30', notComparable),
    sum(4, 'Logged in for last 7 days', 'last7', notComparable),
  ],
  activeDevicesTableModule: [
    sum(1, 'Overall', 'overall', notComparable),
    sum(2, 'Active', 'active', notComparable),
    sum(3, 'Active in last 30 days', 'last30', notComparable),
    sum(4, 'Active in last 7 days', 'last7', notComparable),
  ],
  taskCompletionTableModule: [
    sum(1, 'Checkpoints', 'total', notComparable),
    percentage(2, 'Average completion', ['total', 'done'], notComparable),
  ],
}

/** Tables that show totals, unless daily averages are requested. */
const withTotals = /^housekeepingTable_new|^activity|^credits/

export interface ColumnSettings {
  /** Prefix of the metrics' keys: "REPAIR", "GUEST", "TASKS" or a tool's `v2_tasks_type`. */
  type?: string
  /**
   * Asks for averages per hotel. Columns that set `perQuorl` to false ignore it.
   */
  perQuorl?: boolean
  /**
   * Shows daily averages in the tables that match `withTotals`. It changes nothing for the others.
   */
  showAverage?: boolean
  /** Labels of housekeeping. Each gets a column for its credits. */
  labels?: { ID: Id; name: string }[]
}

export function columnsOf(table: StatTableName, settings: ColumnSettings = {}): StatColumn[] {
  // These defaults replace undefined, but not null.
  const { type = '', perQuorl = false, showAverage = false, labels = [] } = settings
  // `housekeepingTable_new_1` matches and shows totals by default, `housekeepingTable_1` doesn't.
  const forceTotal = withTotals.test(table) && !showAverage
  // Sorting by number puts 9 before 10, which a comparison as text would reverse, and `toSorted`
  // leaves the caller's list as it was. Label 7 gets the ID 1007; `headingsOf` recognizes labels
  // by IDs above 1000 and doesn't translate their names.
  const labelColumns = labels
    .toSorted((one, other) => Number(one.ID) - Number(other.ID))
    .map(({ ID, name }) => overall(1000 + Number(ID), name, `label_${name}_credits_sum`, { hideIfNoData: true }))
  // The replacement is a function so that a `$` in the type isn't read as a pattern. A column
  // without its own `perQuorl` follows the request, since only false opts out. `numTotalRooms` is
  // never forced to a total: 100 rooms summed over 30 days should show 100, not 3000.
  return [...catalogue[table], ...(table === 'credits_table_1' ? labelColumns : [])].map(column => ({
    ...column,
    keys: column.keys.map(key => key.replace(/^TYPE/, () => type)),
    perQuorl: perQuorl && column.perQuorl !== false,
    forceTotal: forceTotal && column.keys[0] !== 'numTotalRooms',
  }))
}

/** English texts of all headings, for the translation catalogs. */
export const columnWords = [
  ...new Set(
    Object.values(catalogue).flatMap(columns => columns.flatMap(({ headerText, group = '' }) => [headerText, group])),
  ),
].filter(Boolean)
