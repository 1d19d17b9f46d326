import { getItemURL } from '@/core/org/entryTypes.ts'
import { router } from '@/core/pages/router.ts'
import { sameId } from '@/core/text.ts'
import type { AppointmentRow, CalendarEvent } from '@api/tasks/calendar.ts'
import type { Id } from '@api/common.ts'

let lastOpened: AppointmentRow | undefined

/**
 * Opens an appointment. Its row from the list is shown until the details are loaded, which may never happen offline.
 */
export function openAppointment(row: AppointmentRow) {
  lastOpened = row
  void router.push(getItemURL(row))
}

export const tappedAppointment = (taskID: Id, dayID: Id) =>
  lastOpened && sameId(lastOpened.taskID, taskID) && sameId(lastOpened.dayID, dayID) ? lastOpened : undefined

export const blankAppointment: Omit<CalendarEvent, keyof AppointmentRow> = {
  text: '',
  timezoneInfo: { offset_start: 0, offset_end: 0 },
  isPublic: 0,
  recipients: {},
  realRecipients: {},
  roles: {},
  userStates: [],
  reminder: {},
  options: { hasParticipation: false, recipientEdit: false },
  createrID: 0,
  createTime: 0,
  attachements: [],
  rights: { edit: false, delete: false, ignore: false, close: false, comment: false },
}
