import type { Section } from '@api/texts/catalog.ts'
import type { QuestState } from '@api/tasks/checklists.ts'
import type { TaskActionName } from '@api/tasks/taskActions.ts'
import type { TaskPriority, TaskTypeFilter } from '@api/tasks/tasks.ts'
import type { TaskState } from '@api/tasks/taskStates.ts'
// A script reads this file too, without a build.
import { unclearLocations, unclearTypes } from '../../api/operations/assetImport.ts'
import { columnWords } from '../../api/analytics/catalogue.ts'
import { givenNames } from '../../api/texts/givenNames.ts'
import { monthWeekdays } from '../../api/time/monthWeekdays.ts'
import { outlines } from '../../api/house/outlines.ts'
import { deadlineSections, prioritySections } from '../../api/tasks/taskSections.ts'
import { roomPhrases } from '../../api/operations/works/roomTexts.ts'
import { workPhrases } from '../../api/operations/works/statusTexts.ts'

/** Every word of a type. What joins the type has to be named here too, and so gets its texts. */
const all = <Word extends string>(words: Record<Word, true>) => Object.keys(words)

const taskStates = all<TaskState>({
  pending: true,
  inEvaluation: true,
  inDispatch: true,
  inProgress: true,
  inProcess: true,
  expired: true,
  done: true,
}).map(state => `${state}TaskState`)

const priorities = all<TaskPriority>({ low: true, normal: true, high: true, max: true }).map(one => `priority_${one}`)

const taskTypes = all<TaskTypeFilter>({ TASK: true, TODO: true, TASK_TODO: true, WALK: true, INSPECTION: true }).map(
  one => `taskType_${one}`,
)

/** What can be done with an entry: for oneself or for all at once ("global"), and where there is little room ("Short"). */
const taskActions = all<TaskActionName | 'markDone' | 'remindAll' | 'submitResult'>({
  accept: true,
  cancel: true,
  dispatch: true,
  dispatchWithChanges: true,
  do: true,
  finish: true,
  markDone: true,
  process: true,
  regress: true,
  remind: true,
  remindAll: true,
  reopen: true,
  submitResult: true,
}).flatMap(name => ['', 'global'].flatMap(whose => ['', 'Short'].map(size => `${whose}${name}TaskAction${size}`)))

const questStates = all<QuestState>({ unset: true, done: true, problem: true, skipped: true, process: true })

/**
 * Texts that reach the look-up by way of a variable, by the section in which they are looked up. Every catalog must hold
 * them like those that are written where they are shown. What the server refuses with is found where it does so.
 */
export const builtWords: Partial<Record<Section, string[]>> = {
  asset: [...unclearTypes, ...unclearLocations],
  header: ['Handovers', 'Handbook', 'Home', 'smartTag'],
  housekeeping: [...new Set([...workPhrases, ...roomPhrases]), 'credits', 'Credits'],
  user: [
    'Please enter name',
    'Please enter first and last name',
    'Enter name and password',
    'Please make sure you are entering your password, not your pin code!',
    'Your session has ended. Please sign in again.',
    'Unkown error',
    'Loading data failed',
    'Please enter a valid date',
    'Please select a preferred pronoun!',
    'You may not register this kind of person',
  ],
  // What quorls begin with.
  lists: [...new Set(Object.values(outlines).join('\n').match(/\S.*/g)), ...givenNames],
  reactions: ['Like', 'Love', 'Laugh', 'Wow', 'Thanks'],
  statistic: columnWords,
  tasks: [
    ...taskStates,
    ...priorities,
    ...taskActions,
    ...taskTypes,
    ...monthWeekdays.flat(),
    ...deadlineSections,
    ...prioritySections.filter(name => name !== '-'),
  ],
  repairs: [
    ...taskActions,
    'sort_createTime',
    'sort_createTimeDesc',
    'sort_priority',
    'sort_location',
    'sort_newestState',
  ],
  guestRequests: taskActions,
  tmTool: taskActions,
  calendar: ['acceptedCalendarState', 'maybeCalendarState', 'deniedCalendarState', 'pendingCalendarState'],
  errorHandler: [],
  checklist: [
    ...questStates.map(state => `checklist_state_${state}`),
    'A photo is no longer on this device. Please take it again.',
    'The number is too big!',
    'The number is too small!',
  ],
}
