import { quorls } from '@/core/quorls.ts'
import { router } from '@/core/router.ts'
import { formOpening, givenToForm, type FormOpening } from '@/entries/form/formOpening.ts'
import type { Id } from '@api/common.ts'
import type { EditMode, TaskEvent } from '@api/tasks.ts'

export type SavedTask = { success?: boolean; event: TaskEvent }

/** By which way somebody came to the form, and what she brought along. */
export interface Opened extends FormOpening<SavedTask> {
  type: string
  /** An entry that is changed. */
  changed?: { taskID: Id; dayID: Id; editMode: EditMode }
}

/** Read once: the address changes when the form is left. */
export function openedForm(): Opened {
  const given = givenToForm()
  const infos = formOpening<SavedTask>(given)
  const tool = given.toolName && quorls.getTmTools(infos.quorlID)?.[given.toolName]
  const [, area] = router.currentRoute.value.path.split('/')
  const type = tool
    ? tool.v2_tasks_type
    : (given.type ?? { repair: 'REPAIR', guest: 'GUEST', walk: 'WALK' }[area ?? ''])
  return {
    ...infos,
    locationID: given.roomLocation ?? infos.locationID,
    type: type ?? 'TASK',
    ...(given.taskID && {
      changed: {
        taskID: given.taskID,
        dayID: given.dayID ?? 0,
        editMode: given.editMode === 'future' ? 'future' : 'onlyMe',
      },
    }),
  }
}
