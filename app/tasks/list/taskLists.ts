import { quorls } from '@/core/quorls.ts'
import { guestRequestTypes, repairType, taskCategories, type TreeQuestions } from '@/core/trees.ts'
import { user } from '@/core/user.ts'
import { lang } from '@/i18n/lang.ts'
import { day, flag, word, type Filter } from '@/ui/list/filters.ts'
import type { TmToolRecord } from '@api/directory.ts'
import type { TaskEvent } from '@api/tasks.ts'
import { deadlineSection, deadlineSections, prioritySection, prioritySections } from '../taskSections.ts'
import { tmToolType } from '@/core/tmToolType.ts'

/** One of the trees by which a list is filtered. */
export interface TreeFilter {
  /** Its parameter in the address and in the request. */
  name: string
  label: string
  tree: TreeQuestions
}

/** In what the lists of the family differ; one screen draws them all. */
export interface TaskList {
  /** A text of section "header", or a tool's own name for its list. */
  title: string
  /** The server path, and the list's number in the search. */
  url: string
  searchType: number
  filters: Record<string, Filter<unknown>>
  trees: TreeFilter[]
  /** Under which key the person's filters are saved. */
  module: string
  /** The state of people who are kept out of it. */
  exclusion: string
  sections: readonly string[]
  /** The section of an entry; nothing while the list is in an order that has none. */
  section: (entry: TaskEvent, sort: string) => string
  /** The product that offers the export, and the kind that it is asked for. */
  exportProduct: string
  type: string
  tool?: TmToolRecord
  /** Whether the entries carry ticket numbers. */
  hasTickets?: () => boolean
  /** Rooms have codes by which guests and staff name them. */
  hasPlaceCodes?: true
}

/** People from outside see only what concerns them. */
export const isExternalUserInAllQuorls = () => {
  const me = user.get()?.ID ?? ''
  return quorls.getArray().every(quorl => quorl.users[me]?.isExternal)
}

const common = () => ({
  filter: word(isExternalUserInAllQuorls() ? 'my' : 'all'),
  showDone: flag(),
  state: word(),
  locationID: word(),
  userID: word(),
  groupID: word(),
  periodStart: day(),
  periodEnd: day(),
  search: word(),
  // A link to one entry in its list.
  taskID: word(),
  dayID: word(),
  singleItem: word(),
})

const counts = (setting: 'repairSettings' | 'guestSettings') => () =>
  quorls.getArray().some(quorl => {
    const { numeration } = ((quorl as unknown as Record<string, unknown>)[setting] ?? {}) as { numeration?: string }
    return numeration && numeration !== 'none'
  })

export const tasksList = (): TaskList => ({
  title: 'Tasks',
  url: 'tasks2.json',
  searchType: 9,
  filters: {
    ...common(),
    filter: word('my'),
    showExpired: flag(true),
    type: word(),
    categoryID: word(),
    periodStart: day(-14),
    periodEnd: day(3),
  },
  trees: [{ name: 'categoryID', label: lang.t('Filter list', 'tasks'), tree: taskCategories }],
  module: 'tasks',
  exclusion: 'noTasks',
  sections: deadlineSections,
  section: entry => deadlineSection(entry),
  exportProduct: 'taskExport',
  type: 'TASK',
})

export const repairsList = (): TaskList => ({
  title: 'Repairs',
  url: 'tasks2/repairs.json',
  searchType: 10,
  filters: {
    ...common(),
    sort: word('priority'),
    categoryID: word(),
    parkingState: word('notParked'),
    ticket: word(),
  },
  trees: [{ name: 'categoryID', label: lang.t('Filter type', 'repairs'), tree: repairType }],
  module: 'repairs',
  exclusion: 'noRepair',
  sections: prioritySections,
  section: (entry, sort) => (sort.startsWith('priority') ? prioritySection(entry) : ''),
  exportProduct: 'repairsExport',
  type: 'REPAIR',
  hasTickets: counts('repairSettings'),
})

export const guestList = (): TaskList => ({
  title: 'Guest requests',
  url: 'guestRequest.json',
  searchType: 12,
  filters: { ...common(), sort: word('priority'), categoryID: word(), ticket: word() },
  trees: [{ name: 'categoryID', label: lang.t('Filter type', 'guestRequests'), tree: guestRequestTypes }],
  module: 'guestRequests',
  exclusion: 'noGuestRequest',
  sections: prioritySections,
  section: (entry, sort) => (sort.startsWith('priority') ? prioritySection(entry, false) : ''),
  exportProduct: 'guestRequestExport',
  type: 'GUEST',
  hasTickets: counts('guestSettings'),
  hasPlaceCodes: true,
})

/** The trees of a tool over all quorls, each once. */
function treesOf(key: string): string[] {
  const tools = Object.values(quorls.getTmTools('all')).flatMap(tools => tools?.[key] ?? [])
  return [...new Set(tools.flatMap(tool => tool.trees?.map(tree => tree.key) ?? []))]
}

export function toolList(key: string): TaskList | undefined {
  const tool = quorls.getTmToolByKey(key)
  if (!tool) return undefined
  const keys = treesOf(key)
  const byType = lang.t('Filter by type', 'tmTool')
  const trees = keys.map(tree => ({
    name: `${tree}ID`,
    label: keys.length > 1 ? `${byType}: ${lang.t(tree, 'tmTool')}` : byType,
    tree: tmToolType.getSpecialApiForKey(tree),
  }))
  return {
    title: tool.titleListing ?? tool.name,
    url: `${tool.baseCtrl}.json`,
    searchType: tool.v2_tasks_type === 'TOOL1' ? 14 : Number((tool as { searchType?: number }).searchType),
    filters: {
      ...common(),
      sort: word('createTime'),
      toolName: word(key),
      ...Object.fromEntries(trees.map(({ name }) => [name, word()])),
    },
    trees,
    module: key,
    exclusion: 'noGlitch',
    sections: prioritySections,
    section: (entry, sort) => (sort === 'priority' ? prioritySection(entry) : ''),
    exportProduct: 'glitchExport',
    type: tool.v2_tasks_type,
    tool,
  }
}
