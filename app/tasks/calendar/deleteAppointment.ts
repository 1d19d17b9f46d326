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

/**
 * Deleted appointments by `eventID`: cached months contain them until they are reloaded. Their dates can return with
 * another `eventID`, if the series is extended again.
 */
const deleted = new Set<string>()

export const isDeleted = ({ eventID }: Pick<CalendarEvent, 'eventID'>) => deleted.has(String(eventID))

/**
 * Deletes an appointment after confirmation. For a series, the user chooses whether later ones are deleted, too.
 * Returns true if it was deleted.
 */
export async function deleteAppointment(event: CalendarEvent): Promise<boolean> {
  const { taskID, dayID, startTime, repeats: occurrences = [] } = event
  const editMode = await chooseOccurrences(event)
  if (!editMode || editMode === 'cancel') return false
  const request: TaskDeleteRequest = { editOptions: { editMode, taskID, dayID } }
  try {
    await ajax('calendar2/delete').change<Answer>(request)
  } catch (failure) {
    void errorHandler.errorMessage(failure)
    return false
  }
  // Past occurrences are kept.
  const keptUntil = Math.max(startTime, Date.now() / 1000)
  const laterOccurrences = editMode === 'future' ? occurrences.filter(({ date }) => date > keptUntil) : []
  for (const occurrence of [event, ...laterOccurrences]) {
    deleted.add(String(occurrence.eventID))
    events.emit('itemRemoved', { item: { type: event.type, taskID: occurrence.taskID, dayID: occurrence.dayID } })
  }
  return true
}

/** Asks for confirmation. For a series, the user chooses which occurrences to delete. */
function chooseOccurrences(event: CalendarEvent): Promise<EditMode | 'cancel' | undefined> {
  const buttonsForSeries: DialogButton<EditMode>[] = [
    { id: 'future', text: lang.t('Delete this and all later ones', 'calendar'), kind: 'danger' },
    { id: 'onlyMe', text: lang.t('Delete only this one', 'calendar'), kind: 'danger' },
  ]
  const deleteButton: DialogButton<EditMode> = { id: 'onlyMe', text: lang.t('Delete', 'calendar'), kind: 'danger' }
  return confirmModal.ask<EditMode | 'cancel'>({
    headline: lang.t('Delete', 'calendar'),
    description: [{ content: event.title, bold: true }],
    text: lang.t('Delete this appointment for ALL users?', 'calendar'),
    buttons: [
      { id: 'cancel', text: lang.t('Cancel', 'calendar') },
      ...(isRepeating(event) ? buttonsForSeries : [deleteButton]),
    ],
  })
}
