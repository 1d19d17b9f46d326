/*
 * Remembers the row of the appointment opened last, so that its page can show something before the
 * details arrive. `openAppointment` stores the row before it navigates, and `tappedAppointment`
 * returns it.
 */
import { getItemURL } from '@/core/house/entryTypes.ts'
import { router } from '@/core/pages/router.ts'
import { sameId } from '@/core/text.ts'
import type { AppointmentRow, CalendarEvent } from '@api/tasks/calendar.ts'
import type { Id } from '@api/common.ts'

let latest: AppointmentRow | undefined

/** What its row tells shows at once, and without a connection it may be all that does. */
export function openAppointment(row: AppointmentRow) {
  latest = row
  void router.push(getItemURL(row))
}

/**
 * Both IDs must match, because occurrences of a series can differ in the day alone.
 */
export const tappedAppointment = (taskID: Id, dayID: Id) =>
  latest && sameId(latest.taskID, taskID) && sameId(latest.dayID, dayID) ? latest : undefined

/**
 * The type demands exactly the fields that a row lacks, so both together form a complete event. It
 * grants no rights.
 */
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
