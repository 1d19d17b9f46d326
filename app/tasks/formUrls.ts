import { quorls } from '@/core/house/quorls.ts'
import type { Id } from '@api/common.ts'
import type { EditMode } from '@api/tasks/taskEditing.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'

/** The key of the tool that brings a type of its own. */
export const toolKeyOf = (type: string, quorlID?: Id) =>
  Object.values(quorls.getTmTools(quorlID) ?? {}).findLast(tool => tool.v2_tasks_type === type)?.key

const withQuery = (path: string, query: Record<string, string>) => {
  const text = new URLSearchParams(query).toString()
  return text ? `${path}?${text}` : path
}

/** The address of the form for a new entry. What the form begins with may stand in the query. */
export function createUrl(type: string, quorlID: Id, query: Record<string, string> = {}): string {
  if (type === 'REPAIR' || type === 'GUEST') return withQuery(`/${type.toLowerCase()}/create/${quorlID}/${type}`, query)
  if (type === 'WALK' || type === 'INSPECTION') return withQuery(`/walk/create/${quorlID}`, { type, ...query })
  const tool = toolKeyOf(type, quorlID)
  return tool
    ? withQuery(`/tmTool/${tool}/create/${quorlID}`, { type, ...query })
    : withQuery(`/tasks/create/${quorlID}`, query)
}

type Place = Pick<TaskEvent, 'type' | 'taskID' | 'dayID' | 'quorlID'>

/** The address of the form that changes an entry; of a repeated one with what is meant. */
export function editUrl({ type, taskID, dayID, quorlID }: Place, editMode?: EditMode): string {
  const place = [taskID, dayID || 0].join('/')
  const mode = editMode ? `/${editMode}` : ''
  if (type === 'REPAIR' || type === 'GUEST') return `/${type.toLowerCase()}/edit/${place}/${type}${mode}`
  if (type === 'WALK' || type === 'INSPECTION') return `/walk/edit/${place}${mode}?type=${type}`
  const tool = toolKeyOf(type, quorlID)
  return tool ? `/tmTool/${tool}/edit/${place}${mode}?type=${encodeURIComponent(type)}` : `/tasks/edit/${place}${mode}`
}
