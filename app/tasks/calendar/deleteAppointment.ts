import { events } from '@/core/events.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { DialogButton } from '@/ui/dialogs/ConfirmModal.vue'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import type { CalendarEvent } from '@api/tasks/calendar.ts'
import type { Answer } from '@api/common.ts'
import type { EditMode, TaskDeleteRequest } from '@api/tasks/taskEditing.ts'
import { isRepeating } from '../repeatText.ts'

type DayRef = Pick<CalendarEvent, 'taskID' | 'dayID'>

/** Deleted appointments: cached months contain them until they are reloaded. */
const deleted = new Set<string>()
const keyOf = ({ taskID, dayID }: DayRef) => `${taskID},${dayID}`

export const isDeleted = (occurrence: DayRef) => deleted.size > 0 && deleted.has(keyOf(occurrence))

/**
 * Deletes an appointment after confirmation. For a series, the user chooses whether later ones are deleted, too.
 * Returns true if it was deleted.
 */
export async function deleteAppointment(event: CalendarEvent): Promise<boolean> {
  const { taskID, dayID, title, startTime, repeats: occurrences = [] } = event
  const ofSeries: DialogButton<EditMode>[] = [
    { id: 'future', text: lang.t('Delete this and all later ones', 'calendar'), kind: 'danger' },
    { id: 'onlyMe', text: lang.t('Delete only this one', 'calendar'), kind: 'danger' },
  ]
  const editMode = await confirmModal.ask<EditMode | 'cancel'>({
    headline: lang.t('Delete', 'calendar'),
    description: [{ content: title, bold: true }],
    text: lang.t('Delete this appointment for ALL users?', 'calendar'),
    buttons: [
      { id: 'cancel', text: lang.t('Cancel', 'calendar') },
      ...(isRepeating(event)
        ? ofSeries
        : [{ id: 'onlyMe' as const, text: lang.t('Delete', 'calendar'), kind: 'danger' as const }]),
    ],
  })
  if (!editMode || editMode === 'cancel') return false
  const request: TaskDeleteRequest = { editOptions: { editMode, taskID, dayID } }
  try {
    await ajax('calendar2/delete').change<Answer>(request)
  } catch (failure) {
    void errorHandler.errorMessage(failure)
    return false
  }
  // Past occurrences are kept.
  const from = Math.max(startTime, Date.now() / 1000)
  const later = editMode === 'future' ? occurrences.filter(({ date }) => date > from) : []
  for (const occurrence of [event, ...later]) {
    deleted.add(keyOf(occurrence))
    events.emit('itemRemoved', { item: { type: event.type, taskID: occurrence.taskID, dayID: occurrence.dayID } })
  }
  return true
}
