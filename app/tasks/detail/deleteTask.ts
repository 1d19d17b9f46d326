import { accepted } from '@/core/accepted.ts'
import { ajax } from '@/core/ajax.ts'
import { events } from '@/core/events.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/confirmModal.ts'
import { errorHandler } from '@/ui/errorHandler.ts'
import { readListsAgain } from '@/ui/list/listMemory.ts'
import type { Answer } from '@api/common.ts'
import type { EditMode, TaskDeleteRequest, TaskEvent } from '@api/tasks.ts'
import { repeats } from '../repeatText.ts'
import { kindOf } from '../taskKinds.ts'

function question({ type }: TaskEvent): string {
  const { section } = kindOf(type)
  if (section === 'repairs') return lang.t('Delete this repair order for ALL users?', 'tasks')
  if (section === 'guestRequests') return lang.t('Delete this guest request for ALL users?', 'tasks')
  return lang.t('Delete this task for ALL users?', 'tasks')
}

/** Asks first, for a repeated entry whether only this day is meant. Gives whether the entry is gone. */
export async function deleteTask(entry: TaskEvent): Promise<boolean> {
  const all = { id: 'future' as const, text: lang.t('Delete all repeats', 'tasks'), kind: 'danger' as const }
  const editMode = await confirmModal.ask<EditMode | 'cancel'>({
    headline: lang.t('Delete', 'tasks'),
    description: [{ content: entry.title, bold: true }],
    text: question(entry),
    buttons: [
      { id: 'cancel', text: lang.t('Cancel', 'tasks') },
      ...(repeats(entry) ? [all] : []),
      { id: 'onlyMe', text: lang.t('Delete', 'tasks'), kind: 'danger' },
    ],
  })
  if (!editMode || editMode === 'cancel') return false

  const { taskID, dayID } = entry
  const request: TaskDeleteRequest = { editOptions: { editMode, taskID, dayID } }
  try {
    await accepted(ajax('tasks2/delete').post<Answer>(request))
  } catch (failure) {
    void errorHandler.errorMessage(failure)
    return false
  }
  const later = editMode === 'future' ? (entry.repeats ?? []).filter(day => day.deadline > entry.deadline) : []
  for (const day of [entry, ...later]) events.emit('itemRemoved', { item: { ...day, type: entry.type } })
  // Of a series that is still being read the later days aren't known.
  readListsAgain()
  return true
}
