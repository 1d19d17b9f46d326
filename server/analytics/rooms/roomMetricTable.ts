import type { Metric } from '../metric.ts'
import type { RoomCount } from './countDay.ts'
import type { Kind } from './jobs.ts'
import { accuracies, reasons, type WorkSum } from './schema.ts'

type Column = RoomCount | WorkSum

/** A metric as the sum of some columns, minus others. */
export interface RoomMetric extends Metric {
  of: Column[]
  without?: Column[]
}

/** Key of the metric for the credits of a label, such as "label_Baby cot_credits_sum". */
export const labelKey = /^label_(.+)_credits_sum$/

const hotelMetric = (means: string, ...of: Column[]): RoomMetric => ({ means, tool: 'housekeeping', of })
const workMetric = (means: string, of: WorkSum[], without: WorkSum[] = []): RoomMetric => ({
  means,
  tool: 'housekeeping',
  isByUser: true,
  of,
  without,
})

const allReasons = (kind: Kind, what: 'Had' | 'Done' | 'Timed' | 'Seconds') =>
  reasons.map(reason => `${kind}${what}${reason}` as const)

/** Why a room is cleaned or inspected. */
const reasonTexts = [
  ['checkoutWork', 'Checkout', 'after guests who left on the day'],
  ['stayWork', 'Stay', 'for guests who stayed'],
  ['previousDayWork', 'Previous', 'after guests who left on an earlier day'],
] as const

const planned = {
  clean: { Checkout: 'checkoutsToClean', Stay: 'stayoversToClean', Previous: 'previousToClean' },
  inspect: { Checkout: 'checkoutsToInspect', Stay: 'stayoversToInspect', Previous: 'previousToInspect' },
} as const

/**
 * How these metrics count:
 *
 * - Work counts on the day for which it was planned, even if it is finished after midnight.
 * - A room that is cleaned for a guest who stays, and again after departure, counts twice. Rework doesn't count again.
 * - The metrics of a user include the rooms that they finished, and the unfinished ones that they had last.
 * - Work is "timed" if it was finished and its start is known. For a user, only if nobody else worked on it.
 * - Breaks don't count.
 */
function metricsOfKind(kind: Kind, jobs: 'Cleanings' | 'Inspections'): Record<string, RoomMetric> {
  const jobsText = jobs.toLowerCase()
  const mainReasons = (what: 'Had' | 'Done') => reasonTexts.map(([, reason]) => `${kind}${what}${reason}` as const)
  const allSeconds = workMetric(`Seconds of all timed ${jobsText}`, allReasons(kind, 'Seconds'))
  const allTimed = workMetric(`Timed ${jobsText}`, allReasons(kind, 'Timed'))
  const notWanted = workMetric(`${jobs} that guests didn't want until the end of the day`, [`${kind}LeftAlone`])
  return {
    total_work: workMetric(`${jobs} that had to be done, including changes during the day`, [`${kind}ToDo`]),
    sumAssignedWorks: workMetric(`${jobs} that were assigned`, allReasons(kind, 'Had')),
    countDone: workMetric(`${jobs} that were finished`, allReasons(kind, 'Done')),
    countNotDone: workMetric(
      `${jobs} that were not finished, for whatever reason`,
      [`${kind}ToDo`],
      allReasons(kind, 'Done'),
    ),
    countDelay: notWanted,
    numWorkers_assignedWork: workMetric(`Users with assigned ${jobsText}, each once a day`, [`${kind}Holders`]),

    ...Object.fromEntries(
      reasonTexts.flatMap(([name, reason, whom]) => [
        [
          `${name}_count_planned`,
          hotelMetric(`${jobs} ${whom}, as planned when the day's first cleaning began`, planned[kind][reason]),
        ],
        [`${name}_count_assigned`, workMetric(`${jobs} ${whom}, that were assigned`, [`${kind}Had${reason}`])],
        [`${name}_count_done`, workMetric(`${jobs} ${whom}, that were finished`, [`${kind}Done${reason}`])],
      ]),
    ),
    dndWork_count_done: notWanted,
    routineDetails_sum_planned: hotelMetric(`The three kinds of planned ${jobsText}`, ...Object.values(planned[kind])),
    routineDetails_sum_assigned: workMetric(`The three kinds of ${jobsText} that were assigned`, mainReasons('Had')),
    routineDetails_sum_done: workMetric(`The three kinds of finished ${jobsText}, and those that guests didn't want`, [
      ...mainReasons('Done'),
      `${kind}LeftAlone`,
    ]),

    totalTime_in_progress: allSeconds,
    total_in_progress: allTimed,
    avgTime_sum_in_progress: allSeconds,
    avgTime_count_in_progress: allTimed,
    avgTime_checkout_sum_in_progress: workMetric(
      `Seconds of timed ${jobsText} after a guest had left, on whichever day`,
      [`${kind}SecondsCheckout`, `${kind}SecondsPrevious`],
    ),
    avgTime_checkout_count_in_progress: workMetric(`Timed ${jobsText} after a guest had left, on whichever day`, [
      `${kind}TimedCheckout`,
      `${kind}TimedPrevious`,
    ]),
    avgTime_stay_sum_in_progress: workMetric(`Seconds of timed ${jobsText} for guests who stayed`, [
      `${kind}SecondsStay`,
    ]),
    avgTime_stay_count_in_progress: workMetric(`Timed ${jobsText} for guests who stayed`, [`${kind}TimedStay`]),
    sumTimeBetweenRooms: workMetric(
      `Seconds between consecutive ${jobsText} of a user, if nothing else was in between and they took two hours at most`,
      [`${kind}GapSeconds`],
    ),
    countTimeBetweenRooms: workMetric(`Number of these gaps between ${jobsText}`, [`${kind}Gaps`]),
  }
}

const prefixed = (prefix: string, metrics: Record<string, RoomMetric>) =>
  Object.fromEntries(Object.entries(metrics).map(([key, metric]) => [`${prefix}_${key}`, metric]))

export const roomMetricTable: Record<string, RoomMetric> = {
  numTotalRooms: hotelMetric(
    'Rooms of the hotel, including closed ones. Days without a count get the average',
    'rooms',
  ),
  numCheckout: hotelMetric('Rooms with a departure on the day', 'checkouts'),
  numStay: hotelMetric('Rooms whose guest stayed overnight before and after the day', 'stayovers'),
  numCheckin: hotelMetric('Rooms with an arrival on the day', 'checkins'),
  numCleanRooms: hotelMetric('Rooms that became clean on the day, whenever they were inspected', 'cleanRooms'),
  numInspectedRooms: hotelMetric('Rooms that became inspected on the day', 'inspectedRooms'),
  numCleaners: workMetric('Users who cleaned rooms, each once a day', ['cleanWorkers']),
  numInspectors: workMetric('Users who inspected rooms, each once a day', ['inspectWorkers']),

  ...prefixed('qv', metricsOfKind('clean', 'Cleanings')),
  qv_countReworks: workMetric('Cleanings that an inspector sent back, once or several times', ['cleanSentBack']),
  qv_avgTime_checkout_sum_open: workMetric(
    'Seconds from a departure until the cleaning of the room was started, on the same day',
    ['cleanWaitSeconds'],
  ),
  qv_avgTime_checkout_count_open: workMetric('Rooms whose cleaning was started on the day of the departure', [
    'cleanWaits',
  ]),
  qv_avgTime_fromAssignmentToDone_sum: workMetric(
    'Seconds from the assignment of a room, or the start of work that day if it was later, until its timed cleaning was finished',
    ['turnSeconds'],
  ),
  qv_avgTime_fromAssignmentToDone_count: workMetric('Timed cleanings by an assignee', ['turns']),

  ...prefixed('insp', metricsOfKind('inspect', 'Inspections')),
  insp_totalTime_open: workMetric('Seconds from when a room was clean until its inspection was started', [
    'inspectWaitSeconds',
  ]),
  insp_total_open: workMetric('Inspections that were started after their room was cleaned', ['inspectWaits']),
  ...Object.fromEntries(
    accuracies.map(step => [
      `insp_AccuracyRate_${step}`,
      hotelMetric(
        `Inspections whose first result had ${step} % of the checked items without a problem, rounded down to tens`,
        `accuracy${step}`,
      ),
    ]),
  ),

  credits_allWork_sum: workMetric('Credits of all assigned work, in rooms and public areas', ['creditsHad']),
  credits_completedWork_sum: workMetric('Credits of assigned work that was finished', ['creditsDone']),
  credits_checkout_sum: workMetric('Credits of assigned work in rooms whose guest had left', ['creditsCheckout']),
  credits_stay_sum: workMetric('Credits of assigned work in rooms whose guest stayed', ['creditsStay']),
  credits_dnd_sum: workMetric('Credits of assigned work that guests did not want', ['creditsLeftAlone']),
}
