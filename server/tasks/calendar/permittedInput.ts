import type { Database } from '../../core/data/database.ts'
import { HttpError } from '../../core/httpError.ts'
import { hasRight } from '../../core/org/rights.ts'
import { templateOf } from '../../entries/templates/recentTemplates.ts'
import { calendarFor, calendarRights, mayCreate } from './calendarRights.ts'
import type { AppointmentInput } from './formInput.ts'
import { optionsOf, type AppointmentOccurrence } from './rows.ts'

/**
 * Returns the input for a new appointment, template or draft. Throws if the user may not publish templates, or not add
 * appointments to the chosen calendar.
 */
export function permittedInput(
  db: Database,
  userID: number,
  quorlID: number,
  input: AppointmentInput,
): AppointmentInput {
  if (input.isTemplate && !input.isDraft) requirePublishing(db, userID, quorlID)
  const calendarID = permittedCalendar(db, userID, quorlID, input)
  const templateID = templateOf(db, userID, 'calendar', input.options.templateID)
  return { ...input, calendarID, options: { ...input.options, templateID } }
}

/**
 * Returns the input for an existing appointment, template or draft, with the stored values of all fields that the user
 * can't change. Throws in the same cases as `permittedInput`.
 */
export function permittedChange(
  db: Database,
  userID: number,
  occurrence: AppointmentOccurrence,
  input: AppointmentInput,
): AppointmentInput {
  const { quorlID } = occurrence
  const stored = optionsOf(occurrence)
  const isTemplate = !!occurrence.isTemplate
  // Only the creator can turn a template into a draft, since nobody else can open drafts.
  const mayChooseDraft = isTemplate && occurrence.createrID === userID
  const isDraft = mayChooseDraft ? input.isDraft : !!occurrence.isDraft
  if (occurrence.isDraft && !isDraft) requirePublishing(db, userID, quorlID)

  // An appointment can stay in its calendar, even if the user may not add others to it.
  const changesCalendar = input.calendarID !== occurrence.calendarID
  const calendarID = changesCalendar
    ? permittedCalendar(db, userID, quorlID, { ...input, isTemplate })
    : input.calendarID

  const options = { ...input.options }
  options.templateID = templateOf(db, userID, 'calendar', options.templateID, stored.templateID)
  if (input.keepsObservers) options.observers = stored.observers
  return { ...input, isTemplate, isDraft, calendarID, options }
}

/** Throws if the user may not publish templates in this hotel. */
function requirePublishing(db: Database, userID: number, quorlID: number) {
  if (!hasRight(db, userID, quorlID, 'calendarTemplate', 'write')) {
    throw new HttpError(403, 'You don’t have permission to do this.')
  }
}

/** Returns the chosen calendar. Throws if the user may not add appointments to it. */
function permittedCalendar(
  db: Database,
  userID: number,
  quorlID: number,
  { calendarID, isTemplate }: Pick<AppointmentInput, 'calendarID' | 'isTemplate'>,
): number | null {
  if (calendarID && mayAddTo(db, userID, quorlID, calendarID)) return calendarID
  // Templates and drafts are saved without the invalid calendar.
  if (isTemplate) return null
  if (!calendarID) throw new HttpError(400, 'Please choose a calendar')
  throw new HttpError(403, 'You don’t have permission to add appointments to this calendar')
}

/** Whether this is a calendar of the hotel to which the user may add appointments. */
function mayAddTo(db: Database, userID: number, quorlID: number, calendarID: number): boolean {
  const calendar = calendarFor(db, userID, calendarID)
  if (calendar?.quorlID !== quorlID) return false
  return calendarRights(calendar, mayCreate(db, userID, quorlID)).editSelf
}
