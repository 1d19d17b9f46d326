/*
 * Supplies the shared entry form with what is specific to appointments: fields, initial values,
 * conversion and the request. A new form gets its calendar in `fillNew`, while stored
 * appointments, copies, drafts and templates pass through `valuesOf`. On saving, `request`
 * converts the values with `toRequest`, and `options` keeps what a draft or template needs to be
 * restored. If the address has no valid hotel, the selected calendar determines the hotel.
 */
import { quorls } from '@/core/org/quorls.ts'
import { roomLocations } from '@/core/org/trees.ts'
import { membership } from '@/core/people/membership.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import type { OccurrenceRef } from '@/entries/form/entryFormKind.ts'
import { openingParams } from '@/entries/form/formOpening.ts'
import { useEntryForm } from '@/entries/form/useEntryForm.ts'
import { submitSeries } from '@/entries/repeats/submitSeries.ts'
import { usedTags } from '@/entries/usedTags.ts'
import { lang } from '@/i18n/lang.ts'
import type { CalendarEvent, CalendarRecord } from '@api/tasks/calendar.ts'
import type { Id } from '@api/common.ts'
import { watchSyncEffect } from 'vue'
import {
  dayEntries,
  editsOneDay,
  editedOccurrence,
  needsNewAuthor,
  authorReminderLabel,
  timezoneOf,
  type DayAnswer,
} from '../../occurrenceEntries.ts'
import { namesFor } from '../../form/names.ts'
import { isRepeating } from '../../repeatText.ts'
import { calendars } from '../calendars.ts'
import { appointmentFields } from './appointmentFields.ts'
import {
  appointmentTiming,
  adjustedEnd,
  newAppointmentForm,
  invalidTimes,
  requestedTimes,
  valuesFromTemplate,
  valuesOfEditedTemplate,
  withInvalidTimes,
  type AppointmentForm,
  type AppointmentTiming,
  type RequestedTime,
} from './appointmentForm.ts'
import { fromEvent, toRequest } from './appointmentRequest.ts'
import { calendarForTemplate, initialCalendar } from './selectedCalendar.ts'

/** Form to create and edit appointments. */
export function useAppointmentForm() {
  const urlParams = openingParams()
  const requested: RequestedTime & { calendarID?: Id } = urlParams
  // Undefined for new appointments and for templates being edited, so later code also uses it to
  // tell these from a stored appointment.
  const changed = editedOccurrence(urlParams)
  const tags = usedTags('calendar2')
  /** Whether to offer the calendars of all the user's hotels, because the URL has no valid hotel. */
  const isAnyQuorl = !changed && !quorls.get()?.[urlParams.quorlID ?? '']

  /** Returns the calendars in which the user may create appointments. */
  function writableCalendars(quorlID: Id): CalendarRecord[] {
    const quorlIDs = isAnyQuorl ? membership.getSortedQuorls().map(({ ID }) => ID) : [quorlID]
    return quorlIDs.flatMap(calendars.getWritable)
  }

  /** The last valid start. When the start changes, the end moves by the difference. */
  let lastStart: number | null = null

  const appointment = useEntryForm<AppointmentForm, CalendarEvent, DayAnswer<CalendarEvent>, OccurrenceRef>({
    ...dayEntries<CalendarEvent>('calendar2/detail'),
    word: () => 'CALENDAR',
    templateKind: () => 'calendar',
    titles: () => [lang.t('New appointment', 'tasks'), lang.t('Edit appointment', 'tasks')],
    changed,
    empty: newAppointmentForm(requestedTimes(requested)),

    fields(values, { quorlID, entry: { value: entry } }) {
      const offeredCalendars = writableCalendars(quorlID.value)
      // The appointment can stay in its calendar, even if the user may not create others there.
      const currentCalendar = calendars.getCalendar(entry?.calendarID)
      // `flatMap` has built a new array, so adding to it doesn't alter a list that others hold.
      // `includes` compares objects, not IDs.
      if (currentCalendar && !offeredCalendars.includes(currentCalendar)) offeredCalendars.unshift(currentCalendar)
      return appointmentFields(values, {
        quorlID: quorlID.value,
        calendars: offeredCalendars,
        calendar: calendars.getCalendar(values.calendarID ?? undefined),
        isSingleOccurrence: editsOneDay(changed, entry),
        needsNewAuthor: needsNewAuthor(entry),
        authorReminderLabel: authorReminderLabel(entry),
        usedTags: tags,
        // If the user changes the start, move the end, too, so that the duration stays the same. Templates and changes
        // by colleagues contain the right end already.
        onStartChange(start) {
          // An empty start keeps the earlier one. If 9:00 is cleared and 10:00 is entered later,
          // the difference is still measured from 9:00, and an end at 9:30 moves to 10:30.
          lastStart = values.startTime || lastStart
          if (start && values.endTime) values.endTime = adjustedEnd(start, values.endTime, lastStart)
        },
      })
    },

    async fillNew({ form, quorlID }) {
      // `initialCalendar` can only find calendars that are loaded, so this has to come first. If
      // loading fails, the form is filled all the same, with no calendar selected if none is
      // available.
      await calendars.ready().catch(() => undefined)
      const offeredCalendars = writableCalendars(quorlID.value)
      form.fill({ calendarID: initialCalendar(offeredCalendars, user.get()?.ID, requested.calendarID) })
    },

    async valuesOf(event, { source, options }, state) {
      // `allSettled` doesn't reject, so a failed list can't keep the entry's other values out of
      // the form. The calendars are needed below to check the one that a template names.
      await Promise.allSettled([roomLocations.ready(), calendars.ready()])
      // The edit mode is about the stored appointment. A draft may have a repeat rule, even if that has none.
      const editMode = source === 'itself' ? changed?.editMode : undefined
      // Uses the time zone of the event's own hotel, which can differ from the form's hotel when a
      // template comes from elsewhere.
      const content = fromEvent(event, namesFor(undefined, {}), editMode, timezoneOf(event.quorlID))
      const templateTiming = options as AppointmentTiming
      switch (source) {
        case 'copy':
          return content
        case 'draft':
          return withInvalidTimes(content, options.tmFields)
        case 'template': {
          // Without a selected template, the values come from the default one, which may not clear
          // a calendar that is already selected.
          const calendarID = calendarForTemplate(writableCalendars(state.quorlID.value), user.get()?.ID, {
            selectedID: state.form.values.calendarID,
            templateCalendarID: options.calendarID as Id | undefined,
            isOfOtherHotel: !sameId(event.quorlID, state.quorlID.value),
            isDefault: !state.template.value,
          })
          // Comes after the spread so that the checked calendar wins over the one in the content,
          // even if it is null.
          return { ...valuesFromTemplate(content, templateTiming, requested), calendarID }
        }
        case 'itself':
          // Without `changed`, the user edits a template.
          return changed ? content : valuesOfEditedTemplate(content, templateTiming, requested)
      }
    },

    // `wasRepeated` describes the stored entry, not the form. From the difference, `toRequest`
    // recognizes a single appointment that starts to repeat, and sends it as a change to all later
    // occurrences. The time zone is that of the hotel in which it is saved.
    request: (values, saving, { entry }) => ({
      path: 'calendar2/edit',
      body: toRequest(values, {
        ...saving,
        wasRepeated: Boolean(entry.value && isRepeating(entry.value)),
        timezone: timezoneOf(saving.quorlID),
      }),
    }),
    topics: () => [
      { leads: ['startTime', 'endTime', 'allDay', 'repeat'] },
      { leads: ['toAll'], rest: ['recipientList'] },
      { leads: ['public'] },
    ],
    editUrl: ({ taskID, dayID }) => `/calendar/edit/${taskID}/${dayID}`,
    submit: ({ form }, send) => submitSeries(form, send),
    // `toRequest` sends empty times if they are invalid, so a draft keeps them separately in
    // `tmFields`, from which `valuesOf` restores them. A template keeps its timing instead.
    options: (values, role) => ({
      calendarID: values.calendarID,
      allDay: values.allDay,
      participation: values.participation,
      recipientEdit: values.recipientEdit,
      remindRecipients: values.remindRecipients,
      remindCreater: values.remindCreater,
      remindSubscriber: values.remindSubscriber,
      ...(role === 'draft' ? { tmFields: invalidTimes(values) } : appointmentTiming(values)),
    }),
  })

  const { quorlID, form } = appointment
  const { values } = form
  if (isAnyQuorl) {
    // Runs at once and then synchronously on each change, so the hotel already fits the calendar
    // when the next statement reads it. Without a known calendar it is the user's home hotel. This
    // can't go in circles, because `writableCalendars` ignores the form's hotel in this case.
    watchSyncEffect(() => {
      const calendar = calendars.getCalendar(values.calendarID ?? undefined)
      quorlID.value = calendar?.quorlID ?? user.get()?.homequorlID ?? ''
    })
  }
  return appointment
}
