/*
 * Checks which calendar is selected when a new appointment opens and after a template has filled
 * the form. Both functions try preferred IDs in order against the writable calendars, and fall
 * back to a calendar only if it is the only one. Records have numeric IDs, but results are
 * strings.
 */
import type { CalendarRecord } from '@api/tasks/calendar.ts'
import { expect, test } from 'vitest'
import { calendarForTemplate, initialCalendar } from './selectedCalendar.ts'

const userID = 7
const record = (ID: number, personalCalendarForUser?: number) => ({ ID, personalCalendarForUser }) as CalendarRecord
const [events, meetings, ownCalendar, colleague] = [record(1), record(2), record(3, userID), record(4, 8)]
/**
 * The colleague's personal calendar comes before the user's own, so a search that ignored whose
 * calendar it is would return 4 instead of 3.
 */
const all = [events, meetings, colleague, ownCalendar]
/** A calendar in which the user may not write. */
const readOnly = '9'

test.each([
  ['the requested one', all, '2', '2'],
  ['the personal one, if the requested one is read-only', all, readOnly, '3'],
  ['the only one', [events], undefined, '1'],
  ['none, if the user has to choose', [events, meetings], undefined, null],
])('a new appointment is in this calendar: %s', (_, calendars, requestedID, selected) => {
  expect(initialCalendar(calendars, userID, requestedID)).toBe(selected)
})

const selectedByUser = { isOfOtherHotel: false, isDefault: false }
const defaultTemplate = { isOfOtherHotel: false, isDefault: true }
const ofOtherHotel = { isOfOtherHotel: true, isDefault: false }
// The form has calendar 2 selected in each row. Only a template that the user selected can clear
// it; the others fall back to it.
test.each([
  ['a selected template', selectedByUser, '1', '1'],
  ['a selected template without a calendar', selectedByUser, undefined, null],
  ['a selected template with a read-only calendar', selectedByUser, readOnly, null],
  ['the default template', defaultTemplate, '1', '1'],
  ['the default template without a calendar', defaultTemplate, undefined, '2'],
  ['the default template with a read-only calendar', defaultTemplate, readOnly, '2'],
  ['a template of another hotel', ofOtherHotel, '1', '2'],
])('%s selects its calendar, keeps the current one, or clears it', (_, template, templateCalendarID, selected) => {
  const choice = { ...template, templateCalendarID, selectedID: '2' }
  expect(calendarForTemplate(all, userID, choice)).toBe(selected)
})
