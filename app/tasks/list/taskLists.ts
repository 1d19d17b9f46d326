import { quorls } from '@/core/org/quorls.ts'
import { guestRequestTypes, repairType, taskCategories } from '@/core/org/trees.ts'
import { lang } from '@/i18n/lang.ts'
import { treeFilterField, periodFilterField, quorlFilterField, textFilterField } from '@/ui/list/filterFields.ts'
import type { ListDescription } from '@/ui/list/listDescription.ts'
import type { TmToolRecord } from '@api/org/directory.ts'
import { areas } from '@api/org/entryTypes.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { tmToolType } from '@/core/org/tmToolType.ts'
import { typesMenu } from '../types/typesMenu.ts'
import {
  collapseKey,
  deadlineSections,
  localDeadlineSection,
  prioritySection,
  prioritySections,
} from './taskSections.ts'
import { taskOffers } from '../taskOffers.ts'
import { taskKey } from '../useTaskActions.ts'
import {
  chartFilters,
  locationFilter,
  overdueFilter,
  seriesFilter,
  parkingFilter,
  personFilter,
  sortFilter,
  statusFilter,
  taskTypeFilter,
  roleFilter,
} from './taskFilters.ts'
import { listMenu } from './listMenu.ts'

/** Describes a list of tasks, repairs or similar entries. One page shows all of them. */
export interface TaskList extends ListDescription<TaskEvent> {
  type: string
  /** Whether the entries have ticket numbers. */
  hasTickets?: boolean
}

/** Returns what all lists of tasks have in common. `kinds` are the types of entries that can be created there. */
const common = (type: string, kinds = [type]) => ({
  type,
  create: taskOffers(kinds),
  items: 'events',
  key: taskKey,
  search: { listingObj: true },
  heading: (name: string) => ({
    text: lang.t(name, 'tasks'),
    isLate: name === 'Overdue',
    collapseKey: collapseKey(name),
  }),
  empty: lang.t('Nothing to do here.', 'tasks'),
  emptyWithFilters: lang.t('Nothing to do here.', 'tasks'),
  rowHeight: 96,
})

const tasksList = (): TaskList => ({
  ...common('TASK', ['TASK', 'WALK', 'INSPECTION']),
  title: lang.t('Tasks', 'header'),
  url: 'tasks2.json',
  module: 'tasks',
  filters: [
    quorlFilterField(areas.task.module),
    ...chartFilters(),
    roleFilter('my'),
    statusFilter(),
    overdueFilter(),
    taskTypeFilter(),
    periodFilterField({ from: -14, to: 3 }),
    locationFilter(),
    treeFilterField({ name: 'categoryID', label: lang.t('Filter list', 'tasks'), tree: taskCategories }),
    personFilter('TASK', ''),
    seriesFilter(),
  ],
  // If only open entries are listed, an entry that was just completed keeps its place.
  section: ({ deadline, stateString }, { showDone, state }) =>
    localDeadlineSection(deadline, stateString === 'done' && (showDone === '1' || state === 'done')),
  later: lang.t('Show later tasks', 'tasks'),
  menu: listMenu({
    type: 'TASK',
    exportProduct: 'taskExport',
    sections: deadlineSections,
    manages: typesMenu.tasks,
  }),
})

const hasTicketNumbers = (setting: 'repairSettings' | 'guestSettings') =>
  quorls.getArray().some(quorl => {
    const { numeration } = ((quorl as unknown as Record<string, unknown>)[setting] ?? {}) as { numeration?: string }
    return numeration && numeration !== 'none'
  })
const ticketFilter = () => textFilterField({ name: 'ticket', label: lang.t('Ticket', 'tasks') })

function repairsList(): TaskList {
  const hasTickets = hasTicketNumbers('repairSettings')
  return {
    ...common('REPAIR'),
    title: lang.t('Repairs', 'header'),
    url: 'tasks2/repairs.json',
    module: 'repairs',
    filters: [
      quorlFilterField(areas.repair.module),
      ...chartFilters(),
      roleFilter(),
      statusFilter([repairType]),
      sortFilter('priority'),
      parkingFilter(),
      periodFilterField(),
      locationFilter(),
      treeFilterField({ name: 'categoryID', label: lang.t('Filter type', 'repairs'), tree: repairType }),
      personFilter('REPAIR'),
      ...(hasTickets ? [ticketFilter()] : []),
    ],
    section: (entry, { sort = '' }) => (sort.startsWith('priority') ? prioritySection(entry) : ''),
    menu: listMenu({
      type: 'REPAIR',
      exportProduct: 'repairsExport',
      sections: prioritySections,
      manages: typesMenu.repairs,
    }),
    hasTickets,
  }
}

function guestList(): TaskList {
  const hasTickets = hasTicketNumbers('guestSettings')
  return {
    ...common('GUEST'),
    title: lang.t('Guest requests', 'header'),
    url: 'guestRequest.json',
    module: 'guestRequests',
    filters: [
      quorlFilterField(areas.guest.module),
      ...chartFilters(),
      roleFilter(),
      statusFilter([guestRequestTypes]),
      sortFilter('priority'),
      periodFilterField(),
      locationFilter(),
      treeFilterField({ name: 'categoryID', label: lang.t('Filter type', 'guestRequests'), tree: guestRequestTypes }),
      personFilter('GUEST'),
      ...(hasTickets ? [ticketFilter()] : []),
    ],
    section: (entry, { sort = '' }) => (sort.startsWith('priority') ? prioritySection(entry, false) : ''),
    menu: listMenu({
      type: 'GUEST',
      exportProduct: 'guestRequestExport',
      sections: prioritySections,
      hasPlaceCodes: true,
      manages: typesMenu.guests,
    }),
    hasTickets,
  }
}

/** Returns the keys of the category trees that a custom tool has in any hotel, without duplicates. */
function treeKeysOf({ key }: TmToolRecord): string[] {
  const toolsByHotel = Object.values(quorls.getTmTools('all'))
  const trees = toolsByHotel.flatMap(tools => tools?.[key]?.trees ?? [])
  return [...new Set(trees.map(tree => tree.key))]
}

function treeFilters(treeKeys: string[]) {
  const label = lang.t('Filter by type', 'tmTool')
  return treeKeys.map(key =>
    treeFilterField({
      name: `${key}ID`,
      label: treeKeys.length > 1 ? lang.labelled(label, lang.t(key, 'tmTool')) : label,
      tree: tmToolType.getSpecialApiForKey(key),
    }),
  )
}

/** Returns the list of a custom tool, which hotels define themselves. */
const toolList = (tool: TmToolRecord, treeKeys = treeKeysOf(tool)): TaskList => ({
  ...common(tool.v2_tasks_type),
  title: tool.titleListing ?? tool.name,
  url: `${tool.baseCtrl}.json`,
  module: tool.key,
  filters: [
    quorlFilterField(tool.productName),
    ...chartFilters(),
    roleFilter(),
    statusFilter(treeKeys.map(tmToolType.getSpecialApiForKey)),
    sortFilter('createTime'),
    periodFilterField(),
    locationFilter(),
    ...treeFilters(treeKeys),
    personFilter(tool.v2_tasks_type),
    { params: { toolName: tool.key } },
  ],
  section: (entry, { sort }) => (sort === 'priority' ? prioritySection(entry) : ''),
  menu: listMenu({
    type: tool.v2_tasks_type,
    exportProduct: 'glitchExport',
    sections: prioritySections,
    tool,
    manages: shown => typesMenu.tool(tool, shown),
  }),
})

const builtInLists = { task: tasksList, repair: repairsList, guest: guestList }

/** The key of a built-in task list, or a custom tool. */
export type ListedKind = keyof typeof builtInLists | TmToolRecord

export const taskList = (kind: ListedKind): TaskList =>
  typeof kind === 'string' ? builtInLists[kind]() : toolList(kind)
