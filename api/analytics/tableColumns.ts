/*
 * Defines the columns of each analytics table: heading, metric keys, and how their values are to
 * be combined. Small creator functions, all made by `columnType`, fill `catalogue` once when the
 * module loads, so the creators and key helpers must be declared above it. `columnsOf` then adapts
 * a table's columns to the user's settings: it fills in the tool's prefix, adds label columns and
 * decides between totals and averages. `tableByName` calculates with the result and `metricKeysOf`
 * collects the keys from it, so both need the same settings to speak of the same metrics.
 */
import type { Id } from '../common.ts'
import type { StatColumn, StatTableName } from './columns.ts'

/** Prefix of the metrics' keys: "qv" for cleaning, "insp" for inspection. Both have the same metrics. */
type WorkPrefix = 'qv' | 'insp'

/**
 * Returns a function that creates columns of one type. For how their properties work together, see `StatColumn`.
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
 * Creators by formula. What is set here replaces the defaults of `columnType`, and the `overrides`
 * of a single column replace both.
 */
const daily = columnType({ formula: 'avgOverDays', precision: 2 })
/**
 * Leaves `precision` unset, unlike `daily`. Used for counts of staff and measurements, among
 * others.
 */
const dailyWhole = columnType({ formula: 'avgOverDays' })
/** Creates columns that always show the total of a cluster's hotels, even if averages per hotel are requested. */
const overall = columnType({ formula: 'avgOverDays', perQuorl: false })
/**
 * Sets no formula at all, so the column only has the defaults of `columnType`.
 */
const sum = columnType({})
/**
 * For several keys whose values belong together, such as the DND rooms of inspection and cleaning
 * in column 28.
 */
const dailySum = columnType({ formula: 'addAvgOverDays', precision: 2 })
/**
 * The order of the keys matters: the whole comes first, and what is taken off it follows. "Not
 * assigned" lists `qv_total_work` before `qv_sumAssignedWorks`.
 */
const dailyDifference = columnType({ formula: 'subtractAvgOverDays', precision: 2 })
/**
 * Takes the counted work first and the people second, as in `qv_countDone` and `numCleaners` for
 * "Done per cleaner".
 */
const ratio = columnType({ formula: 'ratio', precision: 2 })
/**
 * Takes the base first and the part second: `numCleanRooms` before `numInspectedRooms`, `total`
 * before `done`.
 */
const percentage = columnType({ formula: 'percent' })
/**
 * Needs the sum of the seconds only, without the number of measurements. Like `overall`, it is
 * never shown per hotel.
 */
const totalTime = columnType({ formula: 'totalTimeInMinutes', perQuorl: false })
/**
 * Takes two keys, the summed duration first and the number of measurements second. The key helpers
 * below keep this order.
 */
const averageTime = columnType({ formula: 'averageTimeInMinutes' })
/**
 * Uses the same keys as the `averageTime` column of its table, so it needs no further metrics.
 * "combined" replaces the "separate" that `columnType` would set.
 */
const timeChange = columnType({ formula: 'avgTimeChangePercent', isComparable: 'combined' })

/**
 * Passed as `overrides`, so it wins over the "separate" of `columnType`. Without `as const`, the
 * type of `false` would widen to `boolean`.
 */
const notComparable = { isComparable: false } as const
/**
 * The group tells apart columns with equal headings: `housekeepingTable_new_1` has "Assigned" and
 * "Done" once for cleaning and once for inspection.
 */
const cleaning = { group: 'Cleaning' }
const inspection = { group: 'Inspection' }

/**
 * Returns the keys of the two metrics for an average duration: the sum of the seconds, and the number of measurements.
 */
const durationKeys = (work: WorkPrefix) => [`${work}_totalTime_in_progress`, `${work}_total_in_progress`]
/**
 * Like `durationKeys`, but for one kind of cleaning or inspection: "qv" and "checkout" give
 * `qv_avgTime_checkout_sum_in_progress` and `qv_avgTime_checkout_count_in_progress`. The sum has
 * to stay first.
 */
const durationKeysFor = (work: WorkPrefix, kind: 'checkout' | 'stay') =>
  ['sum', 'count'].map(what => `${work}_avgTime_${kind}_${what}_in_progress`)
/**
 * Sum and count of the time between two rooms. `activity_table_1` also uses the sum alone, for its
 * totals.
 */
const betweenRoomsKeys = (work: WorkPrefix) => [`${work}_sumTimeBetweenRooms`, `${work}_countTimeBetweenRooms`]
/**
 * Time from a finished cleaning to the start of the inspection. It is measured on the inspection
 * while that is still open, hence the prefix "insp" even in `housekeepingTable_3`.
 */
const sinceCleaningKeys = ['insp_totalTime_open', 'insp_total_open']
const sinceCheckoutKeys = ['qv_avgTime_checkout_sum_open', 'qv_avgTime_checkout_count_open']

/**
 * First column of the tables for plans and durations. Its `uniqueId` is fixed and lies outside the
 * run that starts at `firstID`, so the same column object can stand in two tables.
 */
const completedColumns = {
  qv: daily(125, 'Cleanings done', 'qv_countDone'),
  insp: daily(126, 'Inspections done', 'insp_countDone'),
}

/** Rooms that inspectors sent back. */
const reworkColumn = daily(10, 'Rework', 'qv_countReworks')

/**
 * Functions rather than finished columns, because the number depends on the table: "Cleaners" is
 * 63 in `housekeepingTable_new_2` and 76 in `housekeepingTable_new_3`.
 */
const staffColumns = {
  qv: (uniqueId: number) => overall(uniqueId, 'Cleaners', 'numCleaners'),
  insp: (uniqueId: number) => overall(uniqueId, 'Checkers', 'numInspectors'),
}

/**
 * Columns that compare planned, assigned and completed work. `firstID` is the `uniqueId` of the first one, and the
 * others follow.
 */
function planColumns(work: WorkPrefix, firstID: number): StatColumn[] {
  /** Keys of the two metrics to compare. */
  const plannedAnd = (stage: 'assigned' | 'done') => [
    `${work}_routineDetails_sum_planned`,
    `${work}_routineDetails_sum_${stage}`,
  ]
  // Takes 13 consecutive numbers from `firstID` on: 63 to 75 for cleaning, 83 to 95 for
  // inspection. The next number after each run already belongs to another table, so a further
  // column needs a number from elsewhere.
  return [
    completedColumns[work],
    staffColumns[work](firstID),
    daily(firstID + 1, 'Checkouts', `${work}_checkoutWork_count_planned`, { group: 'Planned' }),
    daily(firstID + 2, 'Stayovers', `${work}_stayWork_count_planned`, { group: 'Planned' }),
    daily(firstID + 3, 'Previous day', `${work}_previousDayWork_count_planned`, { group: 'Planned' }),
    daily(firstID + 4, 'Checkouts', `${work}_checkoutWork_count_assigned`, { group: 'Assigned' }),
    daily(firstID + 5, 'Stayovers', `${work}_stayWork_count_assigned`, { group: 'Assigned' }),
    daily(firstID + 6, 'Previous day', `${work}_previousDayWork_count_assigned`, { group: 'Assigned' }),
    percentage(firstID + 7, 'Deviation (planned vs. assgined)', plannedAnd('assigned')),
    daily(firstID + 8, 'Checkouts', `${work}_checkoutWork_count_done`, { group: 'Done' }),
    daily(firstID + 9, 'Stayovers', `${work}_stayWork_count_done`, { group: 'Done' }),
    daily(firstID + 10, 'Rooms DND', `${work}_dndWork_count_done`, { group: 'Done' }),
    daily(firstID + 11, 'Previous day', `${work}_previousDayWork_count_done`, { group: 'Done' }),
    percentage(firstID + 12, 'Deviation (planned vs. done)', plannedAnd('done')),
  ]
}

/** Columns for durations. `firstID` is the `uniqueId` of the first one, and the others follow. */
const durationColumns = (work: WorkPrefix, firstID: number, all: string, between: string): StatColumn[] => [
  staffColumns[work](firstID),
  averageTime(firstID + 1, all, durationKeys(work)),
  averageTime(firstID + 2, 'Checkout', durationKeysFor(work, 'checkout')),
  averageTime(firstID + 3, 'Stayover', durationKeysFor(work, 'stay')),
  dailyWhole(firstID + 4, 'Measured', `${work}_total_in_progress`),
  averageTime(firstID + 5, between, betweenRoomsKeys(work)),
]

/**
 * "TYPE" is a placeholder that `columnsOf` replaces at the start of a key. With the type "REPAIR",
 * this becomes `REPAIR_created_total`.
 */
const created = 'TYPE_created_total'
const done = 'TYPE_done_total'
/**
 * Summed resolution time, then the number of finished entries by which it is averaged. Both keys
 * carry the placeholder.
 */
const resolution = ['TYPE_resolutionTime_total', done]

/**
 * The `Record` type demands an entry for every table name. Columns keep the order given here. A
 * `uniqueId` only has to differ within its table: several tables start at 1 again, and
 * `reworkColumn` appears in two. In `housekeepingTable_new_3`, `durationColumns` takes 76 to 81,
 * directly followed by 82, so a longer run would collide. Headings and groups also end up in
 * `columnTexts`.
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
    reworkColumn,
  ],
  housekeepingTable_2: [
    averageTime(11, 'Average cleaning time for checkout', durationKeysFor('qv', 'checkout')),
    averageTime(12, 'Average cleaning time for stayover', durationKeysFor('qv', 'stay')),
    averageTime(13, 'Average cleaning time', durationKeys('qv')),
    timeChange(14, '', durationKeys('qv')),
    dailyWhole(15, 'Number of measured cleaning times', 'qv_total_in_progress'),
  ],
  housekeepingTable_3: [
    averageTime(16, 'Average time between cleanings', betweenRoomsKeys('qv')),
    dailyWhole(17, 'Room attendants', 'numCleaners'),
    averageTime(18, 'Average time between cleaning done and inspection started', sinceCleaningKeys),
    averageTime(19, 'Average time between checkout and cleaning started', sinceCheckoutKeys),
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
    averageTime(34, 'Average time between inspections', betweenRoomsKeys('insp')),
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
  housekeepingTable_new_2: [...planColumns('qv', 63), reworkColumn],
  housekeepingTable_new_3: [
    completedColumns.qv,
    ...durationColumns('qv', 76, 'All cleanings', 'Average time between cleanings'),
    averageTime(82, 'Average time between checkout and cleaning started', sinceCheckoutKeys),
    averageTime(
      124,
      'Average time between assigned & cleaned',
      ['sum', 'count'].map(what => `qv_avgTime_fromAssignmentToDone_${what}`),
    ),
  ],
  housekeepingTable_new_4: planColumns('insp', 83),
  housekeepingTable_new_5: [
    completedColumns.insp,
    ...durationColumns('insp', 96, 'All inspections', 'Average time between inspections'),
    averageTime(102, 'Average time between cleaning done and inspection started', sinceCleaningKeys),
  ],

  activity_table_1: [
    averageTime(103, 'Average cleaning time', ['qv_avgTime_sum_in_progress', 'qv_avgTime_count_in_progress']),
    averageTime(104, 'Average time between cleanings', betweenRoomsKeys('qv')),
    totalTime(105, 'Total cleaning time', 'qv_avgTime_sum_in_progress'),
    totalTime(106, 'Total time between cleanings', 'qv_sumTimeBetweenRooms'),
    averageTime(107, 'Average inspection time', ['insp_avgTime_sum_in_progress', 'insp_avgTime_count_in_progress']),
    averageTime(108, 'Average time between inspections', betweenRoomsKeys('insp')),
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

/** Names of the tables that show totals, unless daily averages are requested. */
const withTotals = /^housekeepingTable_new|^activity|^credits/

/**
 * All fields are optional and named as in `TableSettings`, so `tableByName` can pass its settings
 * on with the labels added.
 */
export interface ColumnSettings {
  /** Prefix of the metrics' keys: "REPAIR", "GUEST", "TASKS" or a tool's `v2_tasks_type`. */
  type?: string
  /**
   * Asks for averages per hotel. Columns that set `perQuorl: false` themselves keep the total.
   */
  perQuorl?: boolean
  /**
   * Only matters for tables that match `withTotals`. If it is missing, these show totals.
   */
  showAverage?: boolean
  /** Labels of housekeeping. Each gets a column for its credits. */
  labels?: { ID: Id; name: string }[]
}

/** Returns the columns with the credits of each label, the oldest label first. */
const labelColumns = (labels: { ID: Id; name: string }[]): StatColumn[] =>
  labels
    .toSorted((a, b) => Number(a.ID) - Number(b.ID))
    .map(({ ID, name }) => overall(1000 + Number(ID), name, `label_${name}_credits_sum`, { hideIfNoData: true }))

/** Returns the columns of a table, with the settings that the user has selected. */
export function columnsOf(table: StatTableName, settings: ColumnSettings = {}): StatColumn[] {
  // Without a type, `TYPE_done_total` turns into `_done_total`, so tables with the placeholder
  // need one.
  const { type = '', perQuorl = false, showAverage = false, labels = [] } = settings
  // True for `credits_table_1` unless averages are requested, and false for
  // `createDoneTableModule` in either case. `activeUsersTableModule` doesn't match, since the
  // pattern asks for "activity".
  const forceTotal = withTotals.test(table) && !showAverage
  // A copy, because the labels are pushed onto it. Pushed onto the catalogue itself, they would
  // pile up with each call and show in other hotels.
  const columns = [...catalogue[table]]
  // Label columns are numbered from 1000 upwards, clear of the fixed ones: the label with ID 7
  // gets 1007. They hide themselves without data.
  if (table === 'credits_table_1') columns.push(...labelColumns(labels))
  return columns.map(column => ({
    ...column,
    keys: column.keys.map(key => key.replace(/^TYPE/, () => type)),
    perQuorl: perQuorl && column.perQuorl !== false,
    // The number of rooms is always a daily average: added up over several days, it would mean nothing.
    forceTotal: forceTotal && column.keys[0] !== 'numTotalRooms',
  }))
}

/** English texts of all headings, for the translation catalogs. */
export const columnTexts = [
  ...new Set(
    Object.values(catalogue).flatMap(columns => columns.flatMap(({ headerText, group = '' }) => [headerText, group])),
  ),
].filter(Boolean)
