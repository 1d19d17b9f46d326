import type { Section } from '@api/texts/catalog.ts'
import type { QuestState } from '@api/tasks/checklists.ts'
import type { TaskActionName } from '@api/tasks/taskActions.ts'
import type { TaskPriority, TaskTypeFilter } from '@api/tasks/tasks.ts'
import type { TaskState } from '@api/tasks/taskStates.ts'
// Import without the alias `@api`, since scripts use this file without a build.
import { unclearLocations, unclearTypes } from '../../api/operations/assetImport.ts'
import { columnTexts } from '../../api/analytics/tableColumns.ts'
import { defaultNames } from '../../api/texts/defaultNames.ts'
import { monthWeekdays } from '../../api/time/monthWeekdays.ts'
import { defaultTrees } from '../../api/org/defaultTrees.ts'
import { deadlineSections, prioritySections } from '../../api/tasks/taskSections.ts'
import { roomPhrases } from '../../api/operations/works/roomTexts.ts'
import { workPhrases } from '../../api/operations/works/statusTexts.ts'

/**
 * Returns all values of a string union. If `words` lacks one, the type check fails, so that every new value gets its
 * texts.
 */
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

/**
 * Every action has four texts: for the user's own part and for all recipients ("global"), each with a short form
 * ("Short").
 */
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
 * Texts that are looked up through a variable, by section. Every catalog must have them, like those that are written
 * where they are shown. Error texts of the server are found where it throws them.
 */
export const indirectTexts: Partial<Record<Section, string[]>> = {
  asset: [...unclearTypes, ...unclearLocations],
  header: ['Handovers', 'Handbook', 'Home', 'smartTag'],
  housekeeping: [...new Set([...workPhrases, ...roomPhrases]), 'credits', 'Credits'],
  user: [
    'Please enter name',
    'Please enter a first and last name',
    'Enter name and password',
    'Please make sure you are entering your password, not your pin code!',
    'Your session has ended. Please sign in again.',
    'Unkown error',
    'Loading data failed',
    'Please enter a valid date',
    'Please select a preferred pronoun!',
    'You don’t have permission to register this kind of person',
  ],
  // Default names in a new hotel.
  lists: [...new Set(Object.values(defaultTrees).join('\n').match(/\S.*/g)), ...defaultNames],
  reactions: ['Like', 'Love', 'Laugh', 'Wow', 'Thanks'],
  statistic: columnTexts,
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
