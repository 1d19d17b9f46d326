import { events } from '@/core/events.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { DialogButton } from '@/ui/dialogs/ConfirmModal.vue'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import { invalidateLists } from '@/ui/list/listMemory.ts'
import type { Answer } from '@api/common.ts'
import type { EditMode, TaskDeleteRequest } from '@api/tasks/taskEditing.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { isRepeating } from '../repeatText.ts'
import { kindOf } from '../taskKinds.ts'

/** What was deleted: the displayed occurrence, only others, or nothing. */
export type Deletion = 'gone' | 'others' | undefined

type Choice = EditMode | 'days' | 'cancel'

function question({ type }: TaskEvent): string {
  const { section } = kindOf(type)
  if (section === 'repairs') return lang.t('Delete this repair order for ALL users?', 'tasks')
  if (section === 'guestRequests') return lang.t('Delete this guest request for ALL users?', 'tasks')
  return lang.t('Delete this task for ALL users?', 'tasks')
}

const textOfStaying = (count: number) =>
  lang.tn(
    'One later day has already been started, and will stay.',
    '%count later days have already been started, and will stay.',
    count,
    'tasks',
    {
      '%count': count,
    },
  )

function emitRemoved({ type }: TaskEvent, occurrences: Pick<TaskEvent, 'taskID' | 'dayID'>[]) {
  for (const occurrence of occurrences) events.emit('itemRemoved', { item: { ...occurrence, type } })
  // The series may have more occurrences than those that are loaded, so the lists have to be reloaded.
  invalidateLists()
}

async function deleteDays(entry: TaskEvent): Promise<Deletion> {
  const dialog = openDialog(() => import('./AdvancedDeleteCtrl.vue'), { task: entry })
  const dayIDs = await dialog.result.catch(() => undefined)
  if (!dayIDs) return undefined
  const { taskID } = entry
  emitRemoved(
    entry,
    dayIDs.map(dayID => ({ taskID, dayID })),
  )
  return dayIDs.some(dayID => sameId(dayID, entry.dayID)) ? 'gone' : 'others'
}

/** Deletes an entry after confirmation. For a series, the user chooses which occurrences. */
export async function deleteTask(entry: TaskEvent): Promise<Deletion> {
  const ofSeries: DialogButton<Choice>[] = [
    { id: 'days', text: lang.t('Choose days', 'tasks') },
    { id: 'future', text: lang.t('Delete all repeats', 'tasks'), kind: 'danger' },
  ]
  const later = (entry.repeats ?? []).filter(occurrence => occurrence.deadline > entry.deadline)
  const staying = isRepeating(entry) ? later.filter(({ staysAlone }) => staysAlone).length : 0
  const choice = await confirmModal.ask<Choice>({
    headline: lang.t('Delete', 'tasks'),
    description: [{ content: entry.title, bold: true }],
    text: [question(entry), staying && textOfStaying(staying)].filter(Boolean).join(' '),
    buttons: [
      { id: 'cancel', text: lang.t('Cancel', 'tasks') },
      ...(isRepeating(entry) ? ofSeries : []),
      {
        id: 'onlyMe',
        text: isRepeating(entry) ? lang.t('Delete only this one', 'tasks') : lang.t('Delete', 'tasks'),
        kind: 'danger',
      },
    ],
  })
  if (!choice || choice === 'cancel') return undefined
  if (choice === 'days') return deleteDays(entry)

  const { taskID, dayID } = entry
  const request: TaskDeleteRequest = { editOptions: { editMode: choice, taskID, dayID } }
  try {
    await ajax('tasks2/delete').change<Answer>(request)
  } catch (failure) {
    void errorHandler.errorMessage(failure)
    return undefined
  }
  emitRemoved(entry, choice === 'future' ? [entry, ...later.filter(({ staysAlone }) => !staysAlone)] : [entry])
  return 'gone'
}
