import { quorls } from '@/core/house/quorls.ts'
import { lang } from '@/i18n/lang.ts'
import { postList } from '@/posts/postLists.ts'
import { taskList, type ListedKind } from '@/tasks/list/taskLists.ts'
import { flag as flagField } from '@/ui/list/filterFields.ts'
import type { ActivityRecord } from '@api/entries/activities.ts'
import type { HouseListType } from '@api/dashboard/moduleTypes.ts'
import type { PostKind, PostRecord } from '@api/posts/posts.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { activityCells } from './activityCells.ts'
import { activityList } from './activityList.ts'
import { boardListOf, type BoardList, type Listing } from './boardList.ts'
import { activityTypes, flag, path, showDone, word } from './keptFilters.ts'
import { postCells } from './postCells.ts'
import { taskCells } from './taskCells.ts'

const ofTasks = (kind: ListedKind, address: string, own: Partial<Listing<TaskEvent>> = {}) =>
  boardListOf<TaskEvent>({
    list: taskList(kind),
    address,
    kept: [
      word('filter'),
      word('state'),
      showDone,
      flag('showExpired'),
      // To a module all that people have to do are tasks, rounds as well.
      word('tmType', 'type', { TASK: '' }),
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
