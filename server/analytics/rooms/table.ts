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

/**
 * Works fall on the day for which they were planned, also when somebody ends them after midnight. A room that is cleaned
 * for a guest who stays, and again when she has left, was cleaned twice; one that is sent back, once. A person's figures
 * are those of the rooms that she finished, and of the others that she had last.
 */
function figuresOf(kind: Kind, jobs: 'cleanings' | 'inspections'): Record<string, RoomFigure> {
  const timed = `${jobs} of which it was told when they began`
  const seconds = `Seconds that people were at those ${timed}, without breaks`
  const toDo = {
    clean: ['checkoutsToClean', 'stayoversToClean', 'previousToClean'],
    inspect: ['checkoutsToInspect', 'stayoversToInspect', 'previousToInspect'],
  } as const
  const [checkouts, stayovers, previous] = toDo[kind]
  const planned = `planned when the day's first cleaning began`
  const allSeconds = ofWorks(seconds, each(kind, 'Seconds'))
  const allTimed = ofWorks(`Finished ${timed}`, each(kind, 'Timed'))
  const ofCheckouts = 'of rooms whose guest had left, on whichever day'
  const leftAlone = ofWorks(`${jobs} that guests didn't want until the day was over`, [`${kind}LeftAlone`])
  return {
    total_work: ofWorks(`${jobs} of rooms that were to be done, as the day turned out`, [`${kind}ToDo`]),
    sumAssignedWorks: ofWorks(`${jobs} that somebody had`, each(kind, 'Had')),
    countDone: ofWorks(`${jobs} that were finished`, each(kind, 'Done')),
    countNotDone: ofWorks(`${jobs} that were not finished, for whatever reason`, [`${kind}ToDo`], each(kind, 'Done')),
    countDelay: leftAlone,
    numWorkers_assignedWork: ofWorks(`People who had ${jobs}, each once a day`, [`${kind}Holders`]),

    checkoutWork_count_planned: ofHotel(`${jobs} after guests who leave on the day, ${planned}`, checkouts),
    stayWork_count_planned: ofHotel(`${jobs} for guests who stay, ${planned}`, stayovers),
    previousDayWork_count_planned: ofHotel(`${jobs} after guests who left on an earlier day, ${planned}`, previous),
    routineDetails_sum_planned: ofHotel(`The three kinds of ${jobs} together, ${planned}`, ...toDo[kind]),

    checkoutWork_count_assigned: ofWorks(`${jobs} after guests who left on the day, that somebody had`, [
      `${kind}HadCheckout`,
    ]),
    stayWork_count_assigned: ofWorks(`${jobs} for guests who stay, that somebody had`, [`${kind}HadStay`]),
    previousDayWork_count_assigned: ofWorks(`${jobs} after guests who left on an earlier day, that somebody had`, [
      `${kind}HadPrevious`,
    ]),
    routineDetails_sum_assigned: ofWorks(`The three kinds of ${jobs} that somebody had, together`, [
      `${kind}HadCheckout`,
      `${kind}HadStay`,
      `${kind}HadPrevious`,
    ]),

    checkoutWork_count_done: ofWorks(`Finished ${jobs} after guests who left on the day`, [`${kind}DoneCheckout`]),
    stayWork_count_done: ofWorks(`Finished ${jobs} for guests who stay`, [`${kind}DoneStay`]),
    previousDayWork_count_done: ofWorks(`Finished ${jobs} after guests who left on an earlier day`, [
      `${kind}DonePrevious`,
    ]),
    dndWork_count_done: leftAlone,
    routineDetails_sum_done: ofWorks(`The three kinds of finished ${jobs}, and those that guests didn't want`, [
      `${kind}DoneCheckout`,
      `${kind}DoneStay`,
      `${kind}DonePrevious`,
      `${kind}LeftAlone`,
    ]),

    totalTime_in_progress: allSeconds,
    total_in_progress: allTimed,
    avgTime_sum_in_progress: allSeconds,
    avgTime_count_in_progress: allTimed,
    avgTime_checkout_sum_in_progress: ofWorks(`${seconds}, ${ofCheckouts}`, [
      `${kind}SecondsCheckout`,
      `${kind}SecondsPrevious`,
    ]),
    avgTime_checkout_count_in_progress: ofWorks(`Finished ${timed}, ${ofCheckouts}`, [
      `${kind}TimedCheckout`,
      `${kind}TimedPrevious`,
    ]),
    avgTime_stay_sum_in_progress: ofWorks(`${seconds}, for guests who stay`, [`${kind}SecondsStay`]),
    avgTime_stay_count_in_progress: ofWorks(`Finished ${timed}, for guests who stay`, [`${kind}TimedStay`]),
    sumTimeBetweenRooms: ofWorks(
      `Seconds between two ${jobs} of a person, without breaks, up to two hours and with nothing else in between`,
      [`${kind}GapSeconds`],
    ),
    countTimeBetweenRooms: ofWorks(`How many such times between two ${jobs} there were`, [`${kind}Gaps`]),
  }
}

const prefixed = (prefix: string, figures: Record<string, RoomFigure>) =>
  Object.fromEntries(Object.entries(figures).map(([key, figure]) => [`${prefix}_${key}`, figure]))

export const table: Record<string, RoomFigure> = {
  numTotalRooms: ofHotel('Rooms that the hotel had, closed ones too', 'rooms'),
  numCheckout: ofHotel('Rooms whose guest left on the day', 'checkouts'),
  numStay: ofHotel('Rooms whose guest came earlier and left later', 'stayovers'),
  numCheckin: ofHotel('Rooms into which a guest came on the day', 'checkins'),
  numCleanRooms: ofHotel('Rooms that became clean on the day, those that were inspected among them', 'cleanRooms'),
  numInspectedRooms: ofHotel('Rooms that became inspected on the day', 'inspectedRooms'),
  numCleaners: ofWorks('People who cleaned rooms, each once a day', ['cleanWorkers']),
  numInspectors: ofWorks('People who inspected rooms, each once a day', ['inspectWorkers']),

  ...prefixed('qv', figuresOf('clean', 'cleanings')),
  qv_countReworks: ofWorks('Cleanings that an inspector sent back, once or several times', ['cleanSentBack']),
  qv_avgTime_checkout_sum_open: ofWorks('Seconds from a guest leaving until her room was begun, on the same day', [
    'cleanWaitSeconds',
  ]),
  qv_avgTime_checkout_count_open: ofWorks('Rooms that were begun on the day on which their guest had left before', [
    'cleanWaits',
  ]),
  qv_avgTime_fromAssignmentToDone_sum: ofWorks(
    'Seconds until a timed cleaning was finished, since its person had it and had begun her day',
    ['turnSeconds'],
  ),
  qv_avgTime_fromAssignmentToDone_count: ofWorks('Timed cleanings that were finished by a person who had them', [
    'turns',
  ]),

  ...prefixed('insp', figuresOf('inspect', 'inspections')),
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
  credits_completedWork_sum: ofWorks('Credits of those that were finished', ['creditsDone']),
  credits_checkout_sum: ofWorks('Credits that people had in rooms whose guest had left', ['creditsCheckout']),
  credits_stay_sum: ofWorks('Credits that people had in rooms whose guest stayed', ['creditsStay']),
  credits_dnd_sum: ofWorks('Credits that people had in rooms whose guest wanted to be left alone', [
    'creditsLeftAlone',
  ]),
}
