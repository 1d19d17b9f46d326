import { ajax } from '@/core/ajax.ts'
import type { TmToolRecord } from '@api/directory.ts'
import type { TaskEditAnswer, TaskEditRequest } from '@api/tasks.ts'

/** Creates or changes an entry of the family; a tool has a path of its own. */
export const storeTask = (request: TaskEditRequest, tool?: TmToolRecord, showSync = true) =>
  ajax(tool ? `${tool.baseCtrl}/edit` : 'tasks2/edit').post<TaskEditAnswer>(request, showSync)
