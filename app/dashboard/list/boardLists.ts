import { quorls } from '@/core/house/quorls.ts'
import type { ListDescription } from '@/ui/list/listDescription.ts'
import type { ListedType } from '@api/board/moduleTypes.ts'
import type { TaskEvent } from '@api/tasks.ts'
import { taskList, type ListedKind } from '@/tasks/list/taskLists.ts'
import type { Cell } from './cell.ts'
import { taskCells } from './taskCells.ts'

/** A list as a board shows it: the description that its own screen has, and what a row can say. */
export interface BoardList<Item> {
  list: ListDescription<Item>
  /** The address of its own screen. */
  address: string
  cells: Record<string, Cell<Item>>
  /** What a row says that has nothing for any of its cells. */
  name: (item: Item) => string
}

const ofTasks = (kind: ListedKind, address: string): BoardList<TaskEvent> => ({
  list: taskList(kind),
  address,
  cells: taskCells,
  name: ({ title }) => title,
})

/** Each type that moduleTypes.ts doesn't put off needs one. */
const houseLists: Record<ListedType, () => BoardList<TaskEvent>> = {
  tasks: () => ofTasks('task', '/tasks'),
  repair: () => ofTasks('repair', '/repair'),
  guest: () => ofTasks('guest', '/guest'),
}

/** By the type that a module names; nothing for the list of a tool that is gone. */
export function boardList(type: string): BoardList<TaskEvent> | undefined {
  if (Object.hasOwn(houseLists, type)) return houseLists[type as ListedType]()
  const tool = Object.values(quorls.getTmTools() ?? {}).findLast(({ accessedType }) => accessedType === type)
  return tool && ofTasks(tool, `/tmTool/${tool.key}`)
}
