import { quorls } from '@/core/quorls.ts'
import { router } from '@/core/router.ts'
import { stavoraIntent, type IntentInfos, type IntentRecord } from '@/core/stavoraIntent.ts'
import type { Id } from '@api/common.ts'
import type { EditMode } from '@api/tasks.ts'
import type { TaskEvent } from '@api/tasks.ts'

export type SavedTask = { success?: boolean; event: TaskEvent }

/** By which way somebody came to the form, and what she brought along. */
export interface Opened extends IntentInfos {
  type: string
  /** An entry that is changed. */
  changed?: { taskID: Id; dayID: Id; editMode: EditMode }
  /** The record of a draft to go on with. */
  draftID?: Id
  /** A template that is changed itself, or a new one. */
  editTemplateID?: Id
  createTemplate?: boolean
  templateCategoryID?: Id
  /** Whoever asked for the entry. */
  intent?: IntentRecord<SavedTask>
}

const known = (infos: object) =>
  Object.fromEntries(Object.entries(infos).filter(([, value]) => value !== undefined && value !== null && value !== ''))

/** Read once: the address changes when the form is left. */
export function openedForm(): Opened {
  const { params, query, path } = router.currentRoute.value
  const given = { ...query, ...params } as Partial<Record<string, string>>
  const intent = given.intentID ? (stavoraIntent.get(given.intentID) as IntentRecord<SavedTask> | undefined) : undefined
  const infos: IntentInfos = { ...given, ...known(intent?.infos ?? {}) }
  const tool = given.toolName && quorls.getTmTools(infos.quorlID)?.[given.toolName]
  const [, area] = path.split('/')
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
    draftID: given.draftID,
    editTemplateID: given.editTemplateID,
    createTemplate: Boolean(given.createTemplate),
    templateCategoryID: given.cat,
    intent,
  }
}
