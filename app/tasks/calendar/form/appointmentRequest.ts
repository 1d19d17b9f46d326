import { freeTag, recipientsToJson } from '@/core/people/recipients.ts'
import { hasValue } from '@/core/text.ts'
import { localDay, onDay } from '@/core/time/dates.ts'
import { getDateText, toDate, toSeconds } from '@/core/time/dateTexts.ts'
import type { DayName, Saving } from '@/entries/form/entryFormKind.ts'
import { repeatFromEntry, repeatToRequest } from '@/entries/repeats/repeatRule.ts'
import { daysOfAppointment, type AppointmentEditRequest, type CalendarEvent } from '@api/tasks/calendar.ts'
import type { EditMode } from '@api/tasks/taskEditing.ts'
import { dayOf } from '../../dayEntries.ts'
import { flagsToJson, nodeAndWords, placed, unix, type Names } from '../../form/formRequest.ts'
import { areDecided, usualNotices, type AppointmentForm } from './appointmentForm.ts'

/** What a save says besides what stands in the form. */
export interface SaveContext extends Saving<DayName> {
  /** It repeated already when the form was opened. */
  wasRepeated?: boolean
  /** The hotel's. */
  timezone?: string
}

const dayText = (time: number | null) => getDateText(time, '', true)

/** Days are the same everywhere; moments, and the days on which they repeat, go by the hotel's clocks. */
function timeOptions(form: AppointmentForm, timezone?: string) {
  const { startTime, endTime, allDay, repeat } = form
  if (!startTime || !areDecided(form)) return { start: '', end: '', repeatType: 'noRepeat' as const }
  if (!allDay) {
    return { start: unix(startTime), end: unix(endTime ?? startTime), ...repeatToRequest(repeat, startTime, timezone) }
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

/** The form as it travels. */
export function toRequest(form: AppointmentForm, context: SaveContext): AppointmentEditRequest {
  const { quorlID, changed, role, wasRepeated, templateID, ticket, timezone } = context
  const time = timeOptions(form, timezone)
  const location = placed(form.location)
  // What begins to repeat does so from this day on.
  const begins = time.repeatType !== 'noRepeat' && !wasRepeated
  return {
    editOptions: {
      ...(changed ? { ...dayOf(changed), ...(begins && { editMode: 'future' }) } : { taskID: 0 }),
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
      // A template stands for itself.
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

/** Whoever makes a timed one of an all-day appointment begins with a usual hour. */
function timesOf(event: CalendarEvent) {
  const { isAllDay, startTime, endTime } = event
  if (!startTime || !isAllDay) return { startTime: startTime || null, endTime: endTime || null }
  const { first, last } = daysOfAppointment(event, time => localDay(toDate(time)!))
  return { startTime: toSeconds(onDay(first, nine)), endTime: toSeconds(onDay(last, ten)) }
}

/** An appointment, template or draft as the form shows it. */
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
    location: nodeAndWords(locationID ? names.location(locationID) : undefined, locExtra),
    tags: (event.tags ?? []).map(freeTag),
    remindRecipients: reminder.RECIPIENTS || 'no',
    remindCreater: reminder.CREATER || 'no',
    remindSubscriber: reminder.SUBSCRIBER || 'no',
    finishType: options.finishType ?? 'all',
    notificationConfig: {
      ...usualNotices,
      ...Object.fromEntries(
        Object.entries(event.notificationConfig ?? {}).map(([flag, isOn]) => [flag, hasValue(isOn)]),
      ),
    },
    sendCreateNotification: options.notificationType !== 'NONE',
    newCreater: [],
  }
}
