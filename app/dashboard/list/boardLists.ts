import { quorls } from '@/core/org/quorls.ts'
import { lang } from '@/i18n/lang.ts'
import { postList } from '@/posts/postLists.ts'
import { taskList, type ListedKind } from '@/tasks/list/taskLists.ts'
import { flagFilterField } from '@/ui/list/filterFields.ts'
import type { ActivityRecord } from '@api/entries/activities.ts'
import type { BuiltInListType } from '@api/dashboard/moduleTypes.ts'
import type { PostKind, PostRecord } from '@api/posts/posts.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { activityCells } from './activityCells.ts'
import { activityList } from './activityList.ts'
import type { BoardList } from './boardList.ts'
import { activityTypes, booleanFilter, postsFilter, showDone, valueFilter } from './storedFilters.ts'
import { postCells } from './postCells.ts'
import { taskCells } from './taskCells.ts'

/** Returns the list of tasks, repairs, guest requests or entries of a tool. `address` is the URL of its own page. */
const taskBoardList = (kind: ListedKind, address: string): BoardList<TaskEvent> => ({
  ...taskList(kind),
  address,
  storedFilters: [
    valueFilter('filter'),
    valueFilter('state'),
    showDone,
    booleanFilter('showExpired'),
    // In a module, `TASK` stands for all types of tasks, including walkthroughs.
    valueFilter('tmType', 'type', { TASK: '' }),
    valueFilter('sort'),
    valueFilter('categoryID', typeof kind === 'string' ? undefined : `${kind.categoryTreeKey}ID`),
    valueFilter('locationID'),
    valueFilter('userID'),
    valueFilter('groupID'),
  ],
  cells: taskCells,
  name: ({ title }) => title,
  // Tasks without a deadline are never overdue.
  time: ({ deadline, createTime }) => (kind === 'task' ? deadline || Infinity : createTime),
})

/** A filter for ideas that exists only on the start page, not on the page of ideas. */
const unreadIdeas = () => flagFilterField({ name: 'unreadOnly', label: lang.t('Only unread', 'news') })

/** Returns the list of handovers, news or ideas. `address` is the URL of its own page. */
function postBoardList(kind: PostKind, address: string): BoardList<PostRecord> {
  const list = postList(kind)
  const isIdea = kind === 'idea'
  return {
    ...list,
    filters: isIdea ? [...list.filters, unreadIdeas()] : list.filters,
    address,
    storedFilters: [
      postsFilter,
      // The lists have different names for "newest first".
      valueFilter('sort', 'sort', { createTimeDesc: isIdea ? 'chronologically' : 'createTime' }),
      booleanFilter('unreadOnly'),
      valueFilter('state'),
      valueFilter('categoryID'),
      valueFilter('quorlID'),
      valueFilter('userID', isIdea ? 'otherUserID' : 'userID'),
      valueFilter('groupID'),
    ],
    cells: postCells(kind),
    name: ({ title }) => title,
  }
}

const activityBoardList = (): BoardList<ActivityRecord> => ({
  ...activityList(),
  address: '/home',
  storedFilters: [valueFilter('quorlID'), activityTypes],
  fixedFilters: { type: 'Activitystream' },
  extraParams: ({ activityTypes }) => ({ activityTypes }),
  cells: activityCells,
  name: ({ headline }) => headline,
})

const builtInLists: Record<BuiltInListType, () => BoardList> = {
  tasks: () => taskBoardList('task', '/tasks'),
  repair: () => ({ ...taskBoardList('repair', '/repair'), fixedFilters: { parkingState: 'normal' } }),
  guest: () => taskBoardList('guest', '/guest'),
  handover: () => postBoardList('handover', '/handovers'),
  news: () => postBoardList('news', '/news'),
  idea: () => postBoardList('idea', '/ideas'),
  activities: activityBoardList,
}

/** Finds the custom tool whose entries a module lists. */
export const toolOf = (type: string) =>
  Object.values(quorls.getTmTools() ?? {}).findLast(({ accessedType }) => accessedType === type)

/** Returns the list that a module of this type shows on the start page. Undefined if its custom tool was deleted. */
export function boardList(type: string): BoardList | undefined {
  if (Object.hasOwn(builtInLists, type)) return builtInLists[type as BuiltInListType]()
  const tool = toolOf(type)
  return tool && taskBoardList(tool, `/tmTool/${tool.key}`)
}
