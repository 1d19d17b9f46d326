import { events } from '@/core/events.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { includesId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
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
    'One later day has already been started and won’t be deleted.',
    '%count later days have already been started and won’t be deleted.',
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

/** Lets the user select the occurrences to delete in another dialog. */
async function deleteDays(entry: TaskEvent): Promise<Deletion> {
  const dialog = openDialog(() => import('./AdvancedDeleteCtrl.vue'), { task: entry })
  const dayIDs = await dialog.result.catch(() => undefined)
  if (!dayIDs) return undefined
  const deletedOccurrences = dayIDs.map(dayID => ({ taskID: entry.taskID, dayID }))
  emitRemoved(entry, deletedOccurrences)
  const isDisplayedOneDeleted = includesId(dayIDs, entry.dayID)
  return isDisplayedOneDeleted ? 'gone' : 'others'
}

/** Asks for confirmation to delete an entry that doesn't repeat. */
const confirmDeletion = (entry: TaskEvent) =>
  confirmModal.ask<Choice>({
    headline: lang.t('Delete', 'tasks'),
    description: [{ content: entry.title, bold: true }],
    text: question(entry),
    buttons: [
      { id: 'cancel', text: lang.t('Cancel', 'tasks') },
      { id: 'onlyMe', text: lang.t('Delete', 'tasks'), kind: 'danger' },
    ],
  })

/** Asks which occurrences of a series to delete. `stayingCount` is the number of later ones that stay in any case. */
function chooseOccurrences(entry: TaskEvent, stayingCount: number) {
  let text = question(entry)
  if (stayingCount) text += ` ${textOfStaying(stayingCount)}`
  return confirmModal.ask<Choice>({
    headline: lang.t('Delete', 'tasks'),
    description: [{ content: entry.title, bold: true }],
    text,
    buttons: [
      { id: 'cancel', text: lang.t('Cancel', 'tasks') },
      { id: 'days', text: lang.t('Choose days', 'tasks') },
      { id: 'future', text: lang.t('Delete all repeats', 'tasks'), kind: 'danger' },
      { id: 'onlyMe', text: lang.t('Delete only this one', 'tasks'), kind: 'danger' },
    ],
  })
}

/** Deletes an entry after confirmation. For a series, the user chooses which occurrences. */
export async function deleteTask(entry: TaskEvent): Promise<Deletion> {
  const laterOccurrences = (entry.repeats ?? []).filter(({ deadline }) => deadline > entry.deadline)
  // Occurrences that somebody has already started stay when all later ones are deleted.
  const stayingOccurrences = laterOccurrences.filter(({ staysAlone }) => staysAlone)
  const deletableOccurrences = laterOccurrences.filter(({ staysAlone }) => !staysAlone)

  const choice = isRepeating(entry)
    ? await chooseOccurrences(entry, stayingOccurrences.length)
    : await confirmDeletion(entry)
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
  const deletedOccurrences = choice === 'future' ? [entry, ...deletableOccurrences] : [entry]
  emitRemoved(entry, deletedOccurrences)
  return 'gone'
}
