import type { Figure } from '../figure.ts'
import type { RoomCount } from './countDay.ts'
import type { Kind } from './jobs.ts'
import { accuracies, reasons, type WorkSum } from './schema.ts'

type Column = RoomCount | WorkSum

/** A figure as the columns that are added up to it, and those that are taken off. */
export interface RoomFigure extends Figure {
  of: Column[]
  without?: Column[]
}

/** "label_Baby cot_credits_sum" */
export const labelKey = /^label_(.+)_credits_sum$/

const ofHotel = (means: string, ...of: Column[]): RoomFigure => ({ means, tool: 'housekeeping', of })
const ofWorks = (means: string, of: WorkSum[], without: WorkSum[] = []): RoomFigure => ({
  means,
  tool: 'housekeeping',
  byPerson: true,
  of,
  without,
})

const each = (kind: Kind, what: 'Had' | 'Done' | 'Timed' | 'Seconds') =>
  reasons.map(reason => `${kind}${what}${reason}` as const)

/** For whom a room is cleaned or inspected. */
const cases = [
  ['checkoutWork', 'Checkout', 'after guests who left on the day'],
  ['stayWork', 'Stay', 'for guests who stayed'],
  ['previousDayWork', 'Previous', 'after guests who left on an earlier day'],
] as const

const planned = {
  clean: { Checkout: 'checkoutsToClean', Stay: 'stayoversToClean', Previous: 'previousToClean' },
  inspect: { Checkout: 'checkoutsToInspect', Stay: 'stayoversToInspect', Previous: 'previousToInspect' },
} as const

/**
 * Works fall on the day for which they were planned, also when somebody ends them after midnight. A room that is cleaned
 * for a guest who stays, and again when she has left, was cleaned twice; one that is sent back, once. A person's figures
 * are those of the rooms that she finished, and of the others that she had last. Timed are those that were finished and
 * of which somebody said when she began, for a person only those at which nobody else was; breaks don't count.
 */
function figuresOf(kind: Kind, jobs: 'Cleanings' | 'Inspections'): Record<string, RoomFigure> {
  const some = jobs.toLowerCase()
  const threeOf = (what: 'Had' | 'Done') => cases.map(([, reason]) => `${kind}${what}${reason}` as const)
  const allSeconds = ofWorks(`Seconds of all timed ${some}`, each(kind, 'Seconds'))
  const allTimed = ofWorks(`Timed ${some}`, each(kind, 'Timed'))
  const leftAlone = ofWorks(`${jobs} that guests didn't want until the day was over`, [`${kind}LeftAlone`])
  return {
    total_work: ofWorks(`${jobs} that were to be done, as the day turned out`, [`${kind}ToDo`]),
    sumAssignedWorks: ofWorks(`${jobs} that somebody had`, each(kind, 'Had')),
    countDone: ofWorks(`${jobs} that were finished`, each(kind, 'Done')),
    countNotDone: ofWorks(`${jobs} that were not finished, for whatever reason`, [`${kind}ToDo`], each(kind, 'Done')),
    countDelay: leftAlone,
    numWorkers_assignedWork: ofWorks(`People who had ${some}, each once a day`, [`${kind}Holders`]),

    ...Object.fromEntries(
      cases.flatMap(([name, reason, whom]) => [
        [
          `${name}_count_planned`,
          ofHotel(`${jobs} ${whom}, as planned when the day's first cleaning began`, planned[kind][reason]),
        ],
        [`${name}_count_assigned`, ofWorks(`${jobs} ${whom}, that somebody had`, [`${kind}Had${reason}`])],
        [`${name}_count_done`, ofWorks(`${jobs} ${whom}, that were finished`, [`${kind}Done${reason}`])],
      ]),
    ),
    dndWork_count_done: leftAlone,
    routineDetails_sum_planned: ofHotel(`The three kinds of planned ${some}`, ...Object.values(planned[kind])),
    routineDetails_sum_assigned: ofWorks(`The three kinds of ${some} that somebody had`, threeOf('Had')),
    routineDetails_sum_done: ofWorks(`The three kinds of finished ${some}, and those that guests didn't want`, [
      ...threeOf('Done'),
      `${kind}LeftAlone`,
    ]),

    totalTime_in_progress: allSeconds,
    total_in_progress: allTimed,
    avgTime_sum_in_progress: allSeconds,
    avgTime_count_in_progress: allTimed,
    avgTime_checkout_sum_in_progress: ofWorks(`Seconds of timed ${some} after a guest had left, on whichever day`, [
      `${kind}SecondsCheckout`,
      `${kind}SecondsPrevious`,
    ]),
    avgTime_checkout_count_in_progress: ofWorks(`Timed ${some} after a guest had left, on whichever day`, [
      `${kind}TimedCheckout`,
      `${kind}TimedPrevious`,
    ]),
    avgTime_stay_sum_in_progress: ofWorks(`Seconds of timed ${some} for guests who stayed`, [`${kind}SecondsStay`]),
    avgTime_stay_count_in_progress: ofWorks(`Timed ${some} for guests who stayed`, [`${kind}TimedStay`]),
    sumTimeBetweenRooms: ofWorks(
      `Seconds from one room to the next, where a person did nothing but ${some}, and took two hours at most`,
      [`${kind}GapSeconds`],
    ),
    countTimeBetweenRooms: ofWorks(`How often somebody went on to the next of her ${some} like that`, [`${kind}Gaps`]),
  }
}

const prefixed = (prefix: string, figures: Record<string, RoomFigure>) =>
  Object.fromEntries(Object.entries(figures).map(([key, figure]) => [`${prefix}_${key}`, figure]))

export const table: Record<string, RoomFigure> = {
  numTotalRooms: ofHotel(
    'Rooms that the hotel had, closed ones too; days that were not counted are like the others',
    'rooms',
  ),
  numCheckout: ofHotel('Rooms whose guest left on the day', 'checkouts'),
  numStay: ofHotel('Rooms whose guest came earlier and left later', 'stayovers'),
  numCheckin: ofHotel('Rooms into which a guest came on the day', 'checkins'),
  numCleanRooms: ofHotel('Rooms that became clean on the day, whenever they were inspected', 'cleanRooms'),
  numInspectedRooms: ofHotel('Rooms that became inspected on the day', 'inspectedRooms'),
  numCleaners: ofWorks('People who cleaned rooms, each once a day', ['cleanWorkers']),
  numInspectors: ofWorks('People who inspected rooms, each once a day', ['inspectWorkers']),

  ...prefixed('qv', figuresOf('clean', 'Cleanings')),
  qv_countReworks: ofWorks('Cleanings that an inspector sent back, once or several times', ['cleanSentBack']),
  qv_avgTime_checkout_sum_open: ofWorks(
    'Seconds from a guest leaving until somebody began to clean her room, on the same day',
    ['cleanWaitSeconds'],
  ),
  qv_avgTime_checkout_count_open: ofWorks(
    'Rooms that somebody began to clean on the day on which their guest had left',
    ['cleanWaits'],
  ),
  qv_avgTime_fromAssignmentToDone_sum: ofWorks(
    'Seconds from when somebody had a room, and had begun her day, until its timed cleaning was finished',
    ['turnSeconds'],
  ),
  qv_avgTime_fromAssignmentToDone_count: ofWorks('Timed cleanings by somebody who had them', ['turns']),

  ...prefixed('insp', figuresOf('inspect', 'Inspections')),
  insp_totalTime_open: ofWorks('Seconds from a room being cleaned until its inspection was begun', [
    'inspectWaitSeconds',
  ]),
  insp_total_open: ofWorks('Inspections that were begun after their room was cleaned', ['inspectWaits']),
  ...Object.fromEntries(
    accuracies.map(step => [
      `insp_AccuracyRate_${step}`,
      ofHotel(
        `Inspections whose first look found ${step} % of the judged checkpoints without a problem, rounded down to tens`,
        `accuracy${step}`,
      ),
    ]),
  ),

  credits_allWork_sum: ofWorks('Credits of all works that somebody had, in rooms and public areas', ['creditsHad']),
  credits_completedWork_sum: ofWorks('Credits of the works that somebody had and finished', ['creditsDone']),
  credits_checkout_sum: ofWorks('Credits of works that somebody had in rooms whose guest had left', [
    'creditsCheckout',
  ]),
  credits_stay_sum: ofWorks('Credits of works that somebody had in rooms whose guest stayed', ['creditsStay']),
  credits_dnd_sum: ofWorks('Credits of works that somebody had, and that guests did not want', ['creditsLeftAlone']),
}
