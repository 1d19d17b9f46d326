import { freeTag, recipientsToJson } from '@/core/people/recipients.ts'
import { hasValue } from '@/core/text.ts'
import { dateToDay, dayToDate } from '@/core/time/dates.ts'
import { getDateText, toDate, toSeconds } from '@/core/time/dateTexts.ts'
import type { OccurrenceRef, SaveDetails } from '@/entries/form/entryFormKind.ts'
import { repeatFromEntry, repeatToRequest } from '@/entries/repeats/repeatRule.ts'
import { daysOfAppointment, type AppointmentEditRequest, type CalendarEvent } from '@api/tasks/calendar.ts'
import type { EditMode } from '@api/tasks/taskEditing.ts'
import { occurrenceOf } from '../../occurrenceEntries.ts'
import { flagsToJson, nodeAndText, separateNodes, unixParam, type Names } from '../../form/formRequest.ts'
import { areTimesValid, defaultNotifications, type AppointmentForm } from './appointmentForm.ts'

/** The data that a request needs besides the form's values. */
export interface SaveContext extends SaveDetails<OccurrenceRef> {
  /** Whether the appointment already repeated when the form was opened. */
  wasRepeated?: boolean
  /** Time zone of the hotel. */
  timezone?: string
}

const dayText = (time: number | null) => getDateText(time, '', true)

/** All-day appointments are sent as dates. Times, and the weekdays on which they repeat, use the hotel's time zone. */
function timeOptions(form: AppointmentForm, timezone?: string) {
  const { startTime, endTime, allDay, repeat } = form
  if (!startTime || !areTimesValid(form)) return { start: '', end: '', repeatType: 'noRepeat' as const }
  if (!allDay) {
    return {
      start: unixParam(startTime),
      end: unixParam(endTime ?? startTime),
      ...repeatToRequest(repeat, startTime, timezone),
    }
  }
  return {
    allDay: 'on' as const,
    ignoreHours: 'on' as const,
    startDate: dayText(startTime),
    endDate: dayText(Math.max(startTime, endTime || 0)),
    ...repeatToRequest(repeat, startTime),
    ...(repeat.useRepeats && repeat.repeatEnd && { repeatEndDate: dayText(repeat.repeatEnd) }),
  }
}

/** Converts the form's values to a request. */
export function toRequest(form: AppointmentForm, context: SaveContext): AppointmentEditRequest {
  const { quorlID, changed, role, wasRepeated, templateID, ticket, timezone } = context
  const time = timeOptions(form, timezone)
  const location = separateNodes(form.location)
  // A single appointment that starts to repeat is sent like a change to all later occurrences.
  const startsRepeating = time.repeatType !== 'noRepeat' && !wasRepeated
  return {
    editOptions: {
      ...(changed ? { ...occurrenceOf(changed), ...(startsRepeating && { editMode: 'future' }) } : { taskID: 0 }),
      ...(role && { type: 'CALENDAR_TEMPLATE' }),
      newCreaterID: form.newCreater[0]?.ID ?? undefined,
      sendCreateNotification: form.sendCreateNotification,
    },
    basicData: {
      head: form.headline,
      text: form.body,
      quorlID,
      calendarID: form.calendarID ?? 0,
      notifyType: form.sendCreateNotification ? 'RECIPIENTS' : 'NONE',
      isDraft: role === 'draft',
      // A template isn't linked to the one that it was made from.
      ...(role !== 'template' && templateID && { templateID }),
      ...(ticket && { ticket }),
      notificationConfig: flagsToJson(form.notificationConfig),
      tags: form.tags.map(({ name }) => name).join(','),
      locationID: location.ID,
      location: location.words,
      isPublic: Number(form.toAll || (form.public ?? -1)),
    },
    stateOptions: {
      finishType: form.finishType,
      recipientEdit: form.recipientEdit ? 1 : 0,
      participation: form.participation ? 1 : 0,
    },
    timeOptions: time,
    notificationOptions: {
      role: { CREATER: form.remindCreater, RECIPIENTS: form.remindRecipients, SUBSCRIBER: form.remindSubscriber },
    },
    recipients: recipientsToJson(form.recipientList, form.toAll),
    ...(role && { silent: true }),
  }
}

const [nine, ten] = [9 * 60, 10 * 60]

/** All-day appointments get default hours, in case the user switches to exact times. */
function timesOf(event: CalendarEvent) {
  const { isAllDay, startTime, endTime } = event
  if (!startTime || !isAllDay) return { startTime: startTime || null, endTime: endTime || null }
  const { first, last } = daysOfAppointment(event, time => dateToDay(toDate(time)!))
  return { startTime: toSeconds(dayToDate(first, nine)), endTime: toSeconds(dayToDate(last, ten)) }
}

/** Converts an appointment, template or draft to the form's values. */
export function fromEvent(event: CalendarEvent, names: Names, editMode?: EditMode, timezone?: string): AppointmentForm {
  const { calendarID, isAllDay, options, reminder, locationID, locExtra, recipients } = event
  const times = timesOf(event)
  const chosen = Array.isArray(recipients) ? {} : recipients
  const isPublic = Number(event.isPublic)
  return {
    headline: event.title,
    body: event.text,
    calendarID: Number(calendarID) ? String(calendarID) : null,
    ...times,
    allDay: isAllDay,
    repeat: repeatFromEntry(event.repeat, times.startTime, isAllDay ? undefined : timezone, editMode),
    recipientList: names.people(chosen),
    toAll: Boolean(chosen.all),
    participation: hasValue(options.hasParticipation),
    public: isPublic < 0 ? null : isPublic > 0,
    recipientEdit: hasValue(options.recipientEdit),
    location: nodeAndText(locationID ? names.location(locationID) : undefined, locExtra),
    tags: (event.tags ?? []).map(freeTag),
    remindRecipients: reminder.RECIPIENTS || 'no',
    remindCreater: reminder.CREATER || 'no',
    remindSubscriber: reminder.SUBSCRIBER || 'no',
    finishType: options.finishType ?? 'all',
    notificationConfig: {
      ...defaultNotifications,
      ...Object.fromEntries(
        Object.entries(event.notificationConfig ?? {}).map(([flag, isOn]) => [flag, hasValue(isOn)]),
      ),
    },
    sendCreateNotification: options.notificationType !== 'NONE',
    newCreater: [],
  }
}
