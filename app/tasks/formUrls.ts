import { quorls } from '@/core/org/quorls.ts'
import type { Id } from '@api/common.ts'
import type { EditMode } from '@api/tasks/taskEditing.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'

/** Returns the key of the custom tool whose entries have this type. */
export const toolKeyOf = (type: string, quorlID?: Id) =>
  Object.values(quorls.getTmTools(quorlID) ?? {}).findLast(tool => tool.v2_tasks_type === type)?.key

const withQuery = (path: string, query: Record<string, string>) => {
  const text = new URLSearchParams(query).toString()
  return text ? `${path}?${text}` : path
}

/** Returns the URL of the form for a new entry. `query` can contain initial values. */
export function createUrl(type: string, quorlID: Id, query: Record<string, string> = {}): string {
  if (type === 'REPAIR' || type === 'GUEST') return withQuery(`/${type.toLowerCase()}/create/${quorlID}/${type}`, query)
  if (type === 'WALK' || type === 'INSPECTION') return withQuery(`/walk/create/${quorlID}`, { type, ...query })
  const toolKey = toolKeyOf(type, quorlID)
  if (toolKey) return withQuery(`/tmTool/${toolKey}/create/${quorlID}`, { type, ...query })
  return withQuery(`/tasks/create/${quorlID}`, query)
}

type EntryRef = Pick<TaskEvent, 'type' | 'taskID' | 'dayID' | 'quorlID'>

/** Returns the URL of the form for an existing entry. For a series, `editMode` says which occurrences are edited. */
export function editUrl({ type, taskID, dayID, quorlID }: EntryRef, editMode?: EditMode): string {
  const occurrence = `${taskID}/${dayID || 0}`
  const mode = editMode ? `/${editMode}` : ''
  if (type === 'REPAIR' || type === 'GUEST') return `/${type.toLowerCase()}/edit/${occurrence}/${type}${mode}`
  if (type === 'WALK' || type === 'INSPECTION') return `/walk/edit/${occurrence}${mode}?type=${type}`
  const toolKey = toolKeyOf(type, quorlID)
  if (toolKey) return `/tmTool/${toolKey}/edit/${occurrence}${mode}?type=${encodeURIComponent(type)}`
  return `/tasks/edit/${occurrence}${mode}`
}
