import { sameId } from '@/core/text.ts'
import type { CalendarRecord } from '@api/tasks/calendar.ts'
import type { Id } from '@api/common.ts'

// Selects the calendar of a new appointment. `calendars` are those in which the user may create appointments.

type CalendarID = Id | null | undefined

/** Returns the ID of the first preferred calendar that is available, or else of the only one. */
function firstAvailable(calendars: CalendarRecord[], preferredIDs: CalendarID[]): string | null {
  for (const preferredID of preferredIDs) {
    const calendar = calendars.find(({ ID }) => sameId(ID, preferredID))
    if (calendar) return String(calendar.ID)
  }
  return calendars.length === 1 ? String(calendars[0]!.ID) : null
}

const personalCalendarID = (calendars: CalendarRecord[], userID: Id | undefined): CalendarID =>
  calendars.find(({ personalCalendarForUser }) => sameId(personalCalendarForUser, userID))?.ID

/** Returns the calendar that is selected when the form opens. The form's address may request one. */
export const initialCalendar = (calendars: CalendarRecord[], userID: Id | undefined, requestedID: CalendarID) =>
  firstAvailable(calendars, [requestedID, personalCalendarID(calendars, userID)])

interface TemplateChoice {
  /** The calendar that is selected in the form. */
  selectedID: CalendarID
  /** The calendar that the template names. */
  templateCalendarID: CalendarID
  isOfOtherHotel: boolean
  /** Whether the form is filled from the hotel's default template, which the user hasn't selected. */
  isDefault: boolean
}

/** Returns the calendar that is selected after the form was filled from a template. */
export function calendarForTemplate(
  calendars: CalendarRecord[],
  userID: Id | undefined,
  { selectedID, templateCalendarID, isOfOtherHotel, isDefault }: TemplateChoice,
): string | null {
  const personalID = personalCalendarID(calendars, userID)
  if (isOfOtherHotel) return firstAvailable(calendars, [selectedID, personalID])
  if (isDefault) return firstAvailable(calendars, [templateCalendarID, selectedID, personalID])
  // The user has selected the template. If it names no calendar, they have to select one.
  return firstAvailable(calendars, [templateCalendarID])
}
