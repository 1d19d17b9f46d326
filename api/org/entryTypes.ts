import type { Id } from '../common.ts'
import type { TmToolRecord } from './directory.ts'

/** States of a membership that lock a user out of an area. */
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

/** Properties of an area. The menu, search, locks, notifications and rights are derived from them. */
interface AreaInfo {
  /** Product that enables the area in a hotel. */
  module?: string
  /** The area's modules in the rights table. The first one contains the right to write entries. */
  rights: readonly string[]
  /** Membership state that locks users out of the area. It also takes away their rights in the modules above. */
  lock?: Lock
  /** Type of the area's notifications, by which users turn them on and off. */
  notificationType?: string
  /** The number by which search requests identify the area. */
  search?: number
  /** Product that enables templates for its entries. */
  templates?: string
}

/** All areas, in the order of the menu. The app and the server add their own data as a `Record<Area, …>`. */
export const areas = {
  handover: {
    module: 'handovers',
    rights: ['handover', 'handoverTemplate'],
    lock: 'noHandovers',
    notificationType: 'handover',
    search: 1,
    templates: 'handoverTemplates',
  },
  news: {
    module: 'news',
    rights: ['news', 'newsTemplate', 'announcement'],
    lock: 'noNews',
    notificationType: 'news',
    search: 3,
    templates: 'newsTemplates',
  },
  idea: {
    module: 'ideas',
    rights: ['idea', 'ideaCategory', 'ideaTemplate'],
    lock: 'noIdeas',
    notificationType: 'idea',
    search: 2,
    templates: 'ideaTemplates',
  },
  article: {
    module: 'handbook',
    rights: ['handbook', 'articleTemplate'],
    lock: 'noHandbook',
    notificationType: 'article',
    search: 4,
    templates: 'articleTemplates',
  },
  task: {
    module: 'tasks2',
    rights: ['tasks', 'task', 'walkthrough', 'inspection'],
    lock: 'noTasks',
    notificationType: 'task',
    search: 9,
    templates: 'tmTemplates',
  },
  calendar: {
    module: 'calendar2',
    rights: ['calendar', 'calendarTemplate'],
    lock: 'noCalendar',
    notificationType: 'calendar',
    search: 11,
    templates: 'calendarTemplates',
  },
  repair: { module: 'repairTool', rights: ['repair'], lock: 'noRepair', notificationType: 'repair', search: 10 },
  guest: { module: 'guestRequest', rights: ['guest'], lock: 'noGuestRequest', notificationType: 'guest', search: 12 },
  housekeeping: {
    module: 'housekeeping',
    rights: ['housekeeping', 'minibar'],
    lock: 'noHousekeeping',
    notificationType: 'housekeeping',
  },
  asset: { module: 'assets', rights: ['asset'] },
  ppm: { module: 'ppm', rights: ['ppm'], lock: 'noHousekeeping', notificationType: 'ppm' },
  /** Custom tools of hotels. Each has its own module, rights and search number. */
  tool: { rights: [], lock: 'noGlitch', notificationType: 'tool' },
  moment: { rights: ['moment'], lock: 'noMoments', notificationType: 'moment' },
  /** Scheduled reports. Each type needs the rights of the area that it covers. */
  report: { rights: [] },
  user: { rights: [], lock: 'noMembers', search: 5 },
} as const satisfies Record<string, AreaInfo>

export type Area = keyof typeof areas
type AreaWith<Field extends keyof AreaInfo> = {
  [One in Area]: (typeof areas)[One] extends Record<Field, unknown> ? One : never
}[Area]
/** Areas that can be enabled in a hotel. */
export type ModuleArea = AreaWith<'module'>
export type AreaModule = (typeof areas)[ModuleArea]['module']
export type NotificationArea = AreaWith<'notificationType'>
export type SearchArea = AreaWith<'search'>
export type TemplateArea = AreaWith<'templates'>
/** Modules that the rights table must contain. Those of custom tools aren't known here. */
export type RightsModule = (typeof areas)[Area]['rights'][number] | 'tmTemplate'

/** Returns the properties of an area that is only known at runtime. */
export const areaInfo = (area: Area): AreaInfo => areas[area]
export const allAreas = Object.entries(areas) as [Area, AreaInfo][]
export const moduleAreas = allAreas.flatMap(([area, { module }]) => (module ? [area as ModuleArea] : []))

interface TypeInfo {
  area: Exclude<Area, 'tool'>
  /** All names for this type, or for its list, in requests, responses, stored settings and links. */
  words: readonly string[]
  /** Whether an entry is identified by two IDs: its task and its occurrence. */
  hasOccurrences?: true
}

/** Types of entries, and of pages that can be opened. Some areas have several. */
export const entryTypes = {
  handover: { area: 'handover', words: ['handover', 'handovers'] },
  news: { area: 'news', words: ['news'] },
  idea: { area: 'idea', words: ['idea', 'ideas'] },
  article: { area: 'article', words: ['article', 'articles', 'handbook', 'handbooks'] },
  category: { area: 'article', words: ['category'] },
  task: {
    area: 'task',
    words: ['task', 'task2', 'tasks', 'tasks2', 'TASK', 'taskEvent', 'todo', 'TODO', 'todoEvent'],
    hasOccurrences: true,
  },
  walk: { area: 'task', words: ['walk', 'WALK', 'walkthrough'], hasOccurrences: true },
  inspection: { area: 'task', words: ['inspection', 'INSPECTION'], hasOccurrences: true },
  repair: { area: 'repair', words: ['repair', 'repairs', 'REPAIR', 'repairTool', 'repairEvent'], hasOccurrences: true },
  guest: {
    area: 'guest',
    words: ['guest', 'guests', 'GUEST', 'guestRequest', 'guestRequests', 'guestEvent'],
    hasOccurrences: true,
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
      // Entries of this type have no occurrence. The field for the task ID contains their own ID.
      'appointmentPool',
    ],
    hasOccurrences: true,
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

const typesByWord = new Map<string, TypeInfo & { name: EntryTypeName }>()
for (const [name, type] of Object.entries(entryTypes) as [EntryTypeName, TypeInfo][]) {
  for (const word of type.words) typesByWord.set(word, { name, ...type })
}

/** Finds a type by any of its names. Returns undefined for custom tools. */
export const findEntryType = (word: string) => typesByWord.get(word)

interface TaskDate {
  /** "TASK", "REPAIR" ..., or the type of a custom tool. */
  type: string
  /** 0 if the task has no date. */
  dayID?: Id
}

const isToDo = ({ type, dayID }: TaskDate) => type === 'TODO' || (type === 'TASK' && !Number(dayID))

/** Returns the name of a task's or appointment's type in notifications and activities. */
export function notificationTypeOf(day: TaskDate): string {
  const area = findEntryType(day.type)?.area
  if (!area) return day.type
  return isToDo(day) ? 'todoEvent' : `${area}Event`
}

/** Returns the name of a task's or appointment's type on the watch list and among the bookmarks. */
export function savedItemTypeOf(day: TaskDate): string {
  const type = findEntryType(day.type)
  if (!type) return day.type
  if (type.name === 'guest') return 'guestRequest'
  if (type.name === 'appointment') return 'calendarEntry'
  if (type.name !== 'task') return type.name
  return Number(day.dayID) ? 'task' : 'todo'
}

/** Returns the type number by which search requests identify the entries of a tool. */
export const searchNumberOf = (tool: Pick<TmToolRecord, 'v2_tasks_type' | 'searchType'>): string =>
  tool.v2_tasks_type === 'TOOL1' ? '14' : String(tool.searchType ?? tool.v2_tasks_type)
