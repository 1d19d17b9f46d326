import { sameId } from '@/core/text.ts'
import type { AppointmentRow, CalendarEvent } from '@api/calendar.ts'
import type { Id } from '@api/common.ts'

let latest: AppointmentRow | undefined

/** A row was tapped: what it tells shows at once, and without a connection it is all that does. */
export const tapped = (row: AppointmentRow) => void (latest = row)

export function tappedAppointment(taskID: Id, dayID: Id): CalendarEvent | undefined {
  if (!latest || !sameId(latest.taskID, taskID) || !sameId(latest.dayID, dayID)) return undefined
  return {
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
    ...latest,
  }
}
