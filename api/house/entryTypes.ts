import type { Id } from '../common.ts'
import type { TmToolRecord } from './directory.ts'

/** The states that keep people out of an area. */
export type Lock =
  | 'noHandovers'
  | 'noNews'
  | 'noIdeas'
  | 'noHandbook'
  | 'noTasks'
  | 'noCalendar'
  | 'noRepair'
  | 'noGuestRequest'
  | 'noHousekeeping'
  | 'noGlitch'
  | 'noMoments'
  | 'noMembers'

/** What the entries of one area have in common. Menu, search, locks, notices and rights follow from it. */
interface AreaInfo {
  /** The product by which a quorl has it. */
  module?: string
  /** Its modules in the table of rights, the one for writing entries first. */
  rights: readonly string[]
  /** The state of people who are kept out; they lose these rights. */
  lock?: Lock
  /** The kind of notices that people switch on and off. */
  notices?: string
  /** Its number in requests of the search. */
  search?: number
  /** The product by which a quorl has templates for its entries. */
  templates?: string
}

/** In the order of the menu. App and server add what is theirs as a `Record<Area, …>`. */
export const areas = {
  handover: {
    module: 'handovers',
    rights: ['handover', 'handoverTemplate'],
    lock: 'noHandovers',
    notices: 'handover',
    search: 1,
    templates: 'handoverTemplates',
  },
  news: {
    module: 'news',
    rights: ['news', 'newsTemplate', 'announcement'],
    lock: 'noNews',
    notices: 'news',
    search: 3,
    templates: 'newsTemplates',
  },
  idea: {
    module: 'ideas',
    rights: ['idea', 'ideaCategory', 'ideaTemplate'],
    lock: 'noIdeas',
    notices: 'idea',
    search: 2,
    templates: 'ideaTemplates',
  },
  article: {
    module: 'handbook',
    rights: ['handbook', 'articleTemplate'],
    lock: 'noHandbook',
    notices: 'article',
    search: 4,
    templates: 'articleTemplates',
  },
  task: {
    module: 'tasks2',
    rights: ['tasks', 'task', 'walkthrough', 'inspection'],
    lock: 'noTasks',
    notices: 'task',
    search: 9,
    templates: 'tmTemplates',
  },
  calendar: {
    module: 'calendar2',
    rights: ['calendar', 'calendarTemplate'],
    lock: 'noCalendar',
    notices: 'calendar',
    search: 11,
    templates: 'calendarTemplates',
  },
  repair: { module: 'repairTool', rights: ['repair'], lock: 'noRepair', notices: 'repair', search: 10 },
  guest: { module: 'guestRequest', rights: ['guest'], lock: 'noGuestRequest', notices: 'guest', search: 12 },
  housekeeping: {
    module: 'housekeeping',
    rights: ['housekeeping', 'minibar'],
    lock: 'noHousekeeping',
    notices: 'housekeeping',
  },
  asset: { module: 'assets', rights: ['asset'] },
  ppm: { module: 'ppm', rights: ['ppm'], lock: 'noHousekeeping', notices: 'ppm' },
  /** What quorls define for themselves. Each tool brings its own module, rights and number. */
  tool: { rights: [], lock: 'noGlitch', notices: 'tool' },
  moment: { rights: ['moment'], lock: 'noMoments', notices: 'moment' },
  /** What comes by itself. Each type of report goes by the rights of its own area. */
  report: { rights: [] },
  user: { rights: [], lock: 'noMembers', search: 5 },
} as const satisfies Record<string, AreaInfo>

export type Area = keyof typeof areas
type Known<Field extends keyof AreaInfo> = {
  [One in Area]: (typeof areas)[One] extends Record<Field, unknown> ? One : never
}[Area]
/** The areas that a quorl can switch on. */
export type ModuleArea = Known<'module'>
export type AreaModule = (typeof areas)[ModuleArea]['module']
export type NoticeArea = Known<'notices'>
export type SearchArea = Known<'search'>
export type TemplateArea = Known<'templates'>
/** The modules that the table of rights must have. Those of tools aren't known here. */
export type RightsModule = (typeof areas)[Area]['rights'][number] | 'tmTemplate'

/** For whoever looks one up: not each has all of it. */
export const areaInfo = (area: Area): AreaInfo => areas[area]
export const allAreas = Object.entries(areas) as [Area, AreaInfo][]
export const moduleAreas = allAreas.flatMap(([area, { module }]) => (module ? [area as ModuleArea] : []))

interface TypeInfo {
  area: Exclude<Area, 'tool'>
  /** Every word under which requests, answers, stored settings and links name it or its list. */
  words: readonly string[]
  /** Its entries are named by a task and a day. */
  hasDays?: true
}

/** What can be opened: some areas have entries of several types. */
export const entryTypes = {
  handover: { area: 'handover', words: ['handover', 'handovers'] },
  news: { area: 'news', words: ['news'] },
  idea: { area: 'idea', words: ['idea', 'ideas'] },
  article: { area: 'article', words: ['article', 'articles', 'handbook', 'handbooks'] },
  category: { area: 'article', words: ['category'] },
  task: {
    area: 'task',
    words: ['task', 'task2', 'tasks', 'tasks2', 'TASK', 'taskEvent', 'todo', 'TODO', 'todoEvent'],
    hasDays: true,
  },
  walk: { area: 'task', words: ['walk', 'WALK', 'walkthrough'], hasDays: true },
  inspection: { area: 'task', words: ['inspection', 'INSPECTION'], hasDays: true },
  repair: { area: 'repair', words: ['repair', 'repairs', 'REPAIR', 'repairTool', 'repairEvent'], hasDays: true },
  guest: {
    area: 'guest',
    words: ['guest', 'guests', 'GUEST', 'guestRequest', 'guestRequests', 'guestEvent'],
    hasDays: true,
  },
  calendar: { area: 'calendar', words: ['calendar', 'calendars'] },
  appointment: {
    area: 'calendar',
    words: [
      'calendar2',
      'calendarItem',
      'calendarEntry',
      'calendarEvent',
      'CALENDAR',
      'event',
      // A pool has no day of its own, and its id stands where others have that of the task.
      'appointmentPool',
    ],
    hasDays: true,
  },
  housekeeping: { area: 'housekeeping', words: ['housekeeping', 'qvRoutine'] },
  work: { area: 'housekeeping', words: ['qvWork', 'qvWorkGroup'] },
  workLabel: { area: 'housekeeping', words: ['workSetting', 'label'] },
  asset: { area: 'asset', words: ['asset', 'assets'] },
  ppm: { area: 'ppm', words: ['ppm'] },
  moment: { area: 'moment', words: ['moment', 'moments'] },
  report: { area: 'report', words: ['report'] },
  user: { area: 'user', words: ['user', 'projectUser', 'member', 'members'] },
} as const satisfies Record<Exclude<Area, 'tool'>, TypeInfo> & Record<string, TypeInfo>

export type EntryTypeName = keyof typeof entryTypes
export type EntryWord = (typeof entryTypes)[EntryTypeName]['words'][number]

const byWord = new Map(
  (Object.entries(entryTypes) as [EntryTypeName, TypeInfo][]).flatMap(([name, type]) =>
    type.words.map(word => [word, { name, ...type }] as const),
  ),
)

/** A type by any of its words; nothing for the tools that quorls define for themselves. */
export const typeOfWord = (word: string) => byWord.get(word)

interface Day {
  /** "TASK", "REPAIR" ..., or that of a tool. */
  type: string
  /** 0 for what stands alone. */
  dayID?: Id
}

const isToDo = ({ type, dayID }: Day) => type === 'TODO' || (type === 'TASK' && !Number(dayID))

/** The word by which notices and activities name an entry that has days. */
export function noticeWord(day: Day): string {
  const area = typeOfWord(day.type)?.area
  if (!area) return day.type
  return isToDo(day) ? 'todoEvent' : `${area}Event`
}

/** The word by which the watch list and the bookmarks know it. */
export function memorizedWord(day: Day): string {
  const type = typeOfWord(day.type)
  if (!type) return day.type
  if (type.name === 'guest') return 'guestRequest'
  if (type.name === 'appointment') return 'calendarEntry'
  if (type.name !== 'task') return type.name
  return Number(day.dayID) ? 'task' : 'todo'
}

/** The number by which the search knows a tool's entries. */
export const searchNumberOf = (tool: Pick<TmToolRecord, 'v2_tasks_type' | 'searchType'>): string =>
  tool.v2_tasks_type === 'TOOL1' ? '14' : String(tool.searchType ?? tool.v2_tasks_type)
