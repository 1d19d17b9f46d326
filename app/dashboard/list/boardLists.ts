import { quorls } from '@/core/house/quorls.ts'
import { lang } from '@/i18n/lang.ts'
import { toSeconds } from '@/core/time/dateTexts.ts'
import { postList } from '@/posts/postLists.ts'
import { taskList, type ListedKind } from '@/tasks/list/taskLists.ts'
import { flag as flagField, type FilterField, type Texts } from '@/ui/list/filterFields.ts'
import { sentOf } from '@/ui/list/filterTexts.ts'
import type { ListDescription } from '@/ui/list/listDescription.ts'
import type { ActivityRecord } from '@api/activities.ts'
import type { HouseListType } from '@api/board/moduleTypes.ts'
import { listDays } from '@api/board/ranges.ts'
import type { DashboardListConfig } from '@api/board/records.ts'
import type { Day } from '@api/days.ts'
import { stretchOf } from '@api/figures/stretches.ts'
import type { ItemRef } from '@api/notifications.ts'
import type { PostKind, PostRecord } from '@api/posts.ts'
import type { TaskEvent } from '@api/tasks.ts'
import { activityCells } from './activityCells.ts'
import { activityList } from './activityList.ts'
import { boardRow, type BoardRow } from './boardRow.ts'
import type { Cells } from './cell.ts'
import { activityTypes, flag, keptFields, path, showDone, textsOfModule, word, type KeptFilter } from './keptFilters.ts'
import { postCells } from './postCells.ts'
import { taskCells } from './taskCells.ts'

type Listed<Item> = Pick<ListDescription<Item>, 'title' | 'url' | 'items' | 'key' | 'type' | 'filters'>

/** A list as a board shows it: the description that its own screen has, and what a row can say. */
interface Listing<Item> {
  list: Listed<Item>
  /** The address of its own screen. */
  address: string
  kept: KeptFilter[]
  /** What the list would otherwise leave out. */
  always?: Texts
  /** What travels in another form than that of the filters. */
  also?(config: DashboardListConfig): object
  cells: Cells<Item>
  /** What a row says that has nothing for any of its cells. */
  name(item: Item): string
  /** The time by which an entry lies before or after "now". */
  time?(item: Item): number
}

/** The same for whoever shows one without knowing of what it is. */
export interface BoardList extends Omit<Listed<unknown>, 'key'> {
  kept: KeptFilter[]
  /** What a row can say, by name. */
  cells: { value: string; label: string }[]
  hasDays: boolean
  /** The filters by which its own screen shows the same. */
  query(config: DashboardListConfig, today: Day): Texts
  request(query: Texts, config: DashboardListConfig): object
  address(query: Texts): string
  rows(answer: Record<string, unknown>, config: DashboardListConfig, chosen: string[]): BoardRow[]
}

/** A day that ends or begins now is only a part of it. */
function isWithinNow(time: number, { dateRange, customDateRange }: DashboardListConfig): boolean {
  if (dateRange !== 'custom' || !customDateRange) return true
  const now = toSeconds(new Date())
  return !(customDateRange.from === 'now' && time < now) && !(customDateRange.to === 'now' && time > now)
}

function boardListOf<Item extends ItemRef>({
  list,
  address,
  kept,
  always = {},
  also,
  cells,
  name,
  time,
}: Listing<Item>): BoardList {
  const { key, ...known } = list
  const filters: FilterField[] = keptFields(list.filters, kept)
  const hasDays = list.filters.some(({ params }) => 'periodStart' in params)
  return {
    ...known,
    filters,
    kept,
    cells: Object.entries(cells).map(([value, { label }]) => ({ value, label: label() })),
    hasDays,
    query(config, today) {
      const period = hasDays ? listDays(config, today) : undefined
      return {
        ...textsOfModule(filters, kept, config),
        ...always,
        // An open end is told, too: the list itself would put in its own.
        ...(hasDays && {
          periodStart: period ? stretchOf('day', period.first) : '',
          periodEnd: period ? stretchOf('day', period.last) : '',
        }),
      }
    },
    request: (query, config) => ({ ...sentOf(query), ...also?.(config) }),
    address: query => `${address}?${new URLSearchParams(query).toString()}`,
    rows(answer, config, chosen) {
      const items = (answer[list.items] ?? []) as Item[]
      return items
        .filter(item => !time || isWithinNow(time(item), config))
        .map(item => boardRow(item, { cells, chosen, key: key(item), name: name(item) }))
    },
  }
}

const ofTasks = (kind: ListedKind, address: string, own: Partial<Listing<TaskEvent>> = {}) =>
  boardListOf<TaskEvent>({
    list: taskList(kind),
    address,
    kept: [
      word('filter'),
      word('state'),
      showDone,
      flag('showExpired'),
      word('tmType', 'type', { TASK: 'TASK_TODO' }),
      word('sort'),
      word('categoryID', typeof kind === 'string' ? undefined : `${kind.categoryTreeKey}ID`),
      word('locationID'),
      word('userID'),
      word('groupID'),
    ],
    cells: taskCells,
    name: ({ title }) => title,
    // What has no deadline is never overdue.
    time: ({ deadline, createTime }) => (kind === 'task' ? deadline || Infinity : createTime),
    ...own,
  })

/** Their own list doesn't ask for it. */
const unreadIdeas = () => flagField({ name: 'unreadOnly', label: lang.t('Only unread', 'news') })

const ofPosts = (kind: PostKind, address: string) => () => {
  const list = postList(kind)
  return boardListOf<PostRecord>({
    list: kind === 'idea' ? { ...list, filters: [...list.filters, unreadIdeas()] } : list,
    address,
    kept: [
      path,
      word('sort', 'sort', { createTimeDesc: kind === 'idea' ? 'chronologically' : 'createTime' }),
      flag('unreadOnly'),
      word('state'),
      word('categoryID'),
      word('quorlID'),
      word('userID', kind === 'idea' ? 'otherUserID' : 'userID'),
      word('groupID'),
    ],
    cells: postCells(kind),
    name: ({ title }) => title,
  })
}

const houseLists: Record<HouseListType, () => BoardList> = {
  tasks: () => ofTasks('task', '/tasks'),
  repair: () => ofTasks('repair', '/repair', { always: { parkingState: 'normal' } }),
  guest: () => ofTasks('guest', '/guest'),
  handover: ofPosts('handover', '/handovers'),
  news: ofPosts('news', '/news'),
  idea: ofPosts('idea', '/ideas'),
  activities: () =>
    boardListOf<ActivityRecord>({
      list: activityList(),
      address: '/home',
      kept: [word('quorlID'), activityTypes],
      always: { type: 'Activitystream' },
      also: ({ activityTypes }) => ({ activityTypes }),
      cells: activityCells,
      name: ({ headline }) => headline,
    }),
}

/** A hotel's own tool whose entries a module lists. */
export const toolOf = (type: string) =>
  Object.values(quorls.getTmTools() ?? {}).findLast(({ accessedType }) => accessedType === type)

/** By the type that a module names; nothing for the list of a tool that is gone. */
export function boardList(type: string): BoardList | undefined {
  if (Object.hasOwn(houseLists, type)) return houseLists[type as HouseListType]()
  const tool = toolOf(type)
  return tool && ofTasks(tool, `/tmTool/${tool.key}`)
}
