import { freeTag, recipientsToJson } from '@/core/people/recipients.ts'
import { hasValue } from '@/core/text.ts'
import { dateToDay, dayToDate } from '@/core/time/dates.ts'
import { fixedDateText, toDate, toSeconds } from '@/core/time/dateTexts.ts'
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
  const endOfSeries = repeat.useRepeats ? repeat.repeatEnd : null
  return {
    allDay: 'on' as const,
    ignoreHours: 'on' as const,
    startDate: fixedDateText(startTime),
    endDate: fixedDateText(Math.max(startTime, endTime || 0)),
    ...repeatToRequest(repeat, startTime),
    repeatEndDate: endOfSeries ? fixedDateText(endOfSeries) : undefined,
  }
}

/** Returns which appointment and occurrences are saved. */
function editOptions(form: AppointmentForm, { changed, role }: SaveContext, startsRepeating: boolean) {
  const options = {
    type: role ? ('CALENDAR_TEMPLATE' as const) : undefined,
    newCreaterID: form.newCreater[0]?.ID ?? undefined,
    sendCreateNotification: form.sendCreateNotification,
  }
  if (!changed) return { ...options, taskID: 0 }
  // A single appointment that starts to repeat is sent like a change to all later occurrences.
  if (startsRepeating) return { ...options, ...occurrenceOf(changed), editMode: 'future' as const }
  return { ...options, ...occurrenceOf(changed) }
}

/** Converts the form's values to a request. Fields that are undefined aren't sent. */
export function toRequest(form: AppointmentForm, context: SaveContext): AppointmentEditRequest {
  const { quorlID, role, wasRepeated, templateID, ticket, timezone } = context
  const time = timeOptions(form, timezone)
  const startsRepeating = time.repeatType !== 'noRepeat' && !wasRepeated
  const location = separateNodes(form.location)
  return {
    editOptions: editOptions(form, context, startsRepeating),
    basicData: {
      head: form.headline,
      text: form.body,
      quorlID,
      calendarID: form.calendarID ?? 0,
      notifyType: form.sendCreateNotification ? 'RECIPIENTS' : 'NONE',
      isDraft: role === 'draft',
      // A template isn't linked to the one that it was made from.
      templateID: role === 'template' ? undefined : templateID || undefined,
      ticket: ticket || undefined,
      notificationConfig: flagsToJson(form.notificationConfig),
      tags: form.tags.map(({ name }) => name).join(','),
      locationID: location.ID,
      location: location.freeText,
      // -1 if the author hasn't decided.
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
    silent: role ? true : undefined,
  }
}

const nineOClock = 9 * 60
const tenOClock = 10 * 60

/** All-day appointments get default hours, in case the user switches to exact times. */
function timesOf(event: CalendarEvent) {
  const { isAllDay, startTime, endTime } = event
  if (!startTime || !isAllDay) return { startTime: startTime || null, endTime: endTime || null }
  const { first, last } = daysOfAppointment(event, time => dateToDay(toDate(time)!))
  return { startTime: toSeconds(dayToDate(first, nineOClock)), endTime: toSeconds(dayToDate(last, tenOClock)) }
}

/** Returns the default notifications, with those that the appointment sets itself. */
function notificationsOf({ notificationConfig }: CalendarEvent): AppointmentForm['notificationConfig'] {
  const config = { ...defaultNotifications }
  for (const [flag, isOn] of Object.entries(notificationConfig ?? {})) config[flag] = hasValue(isOn)
  return config
}

/** Converts an appointment, template or draft to the form's values. */
export function fromEvent(event: CalendarEvent, names: Names, editMode?: EditMode, timezone?: string): AppointmentForm {
  const { calendarID, isAllDay, options, reminder, locationID, locExtra, recipients } = event
  const times = timesOf(event)
  // An empty list stands for no recipients.
  const invited = Array.isArray(recipients) ? {} : recipients
  const location = locationID ? names.location(locationID) : undefined
  // -1 if the author of a template hasn't decided.
  const isPublic = Number(event.isPublic)
  return {
    headline: event.title,
    body: event.text,
    calendarID: Number(calendarID) ? String(calendarID) : null,
    ...times,
    allDay: isAllDay,
    repeat: repeatFromEntry(event.repeat, times.startTime, isAllDay ? undefined : timezone, editMode),
    recipientList: names.people(invited),
    toAll: Boolean(invited.all),
    participation: hasValue(options.hasParticipation),
    public: isPublic < 0 ? null : isPublic > 0,
    recipientEdit: hasValue(options.recipientEdit),
    location: nodeAndText(location, locExtra),
    tags: (event.tags ?? []).map(freeTag),
    remindRecipients: reminder.RECIPIENTS || 'no',
    remindCreater: reminder.CREATER || 'no',
    remindSubscriber: reminder.SUBSCRIBER || 'no',
    finishType: options.finishType ?? 'all',
    notificationConfig: notificationsOf(event),
    sendCreateNotification: options.notificationType !== 'NONE',
    newCreater: [],
  }
}
