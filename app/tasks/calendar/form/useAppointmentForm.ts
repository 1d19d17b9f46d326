import { quorls } from '@/core/org/quorls.ts'
import { roomLocations } from '@/core/org/trees.ts'
import { membership } from '@/core/people/membership.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import type { FormState, OccurrenceRef } from '@/entries/form/entryFormKind.ts'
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
  templateTimes,
  invalidTimes,
  requestedTimes,
  withInvalidTimes,
  type AppointmentForm,
  type AppointmentTiming,
  type RequestedTime,
} from './appointmentForm.ts'
import { fromEvent, toRequest } from './appointmentRequest.ts'

/**
 * Returns the ID of the calendar that is selected first: the requested one if the user may write in it, else their
 * personal one, or the only one.
 */
function initialCalendar(
  writableCalendars: CalendarRecord[],
  requestedID?: Id | null,
  { canBePersonal = true } = {},
): string | null {
  const isPersonal = ({ personalCalendarForUser }: CalendarRecord) => sameId(personalCalendarForUser, user.get()?.ID)
  const requestedCalendar = writableCalendars.find(({ ID }) => sameId(ID, requestedID))
  const personalCalendar = canBePersonal ? writableCalendars.find(isPersonal) : undefined
  const onlyCalendar = writableCalendars.length === 1 ? writableCalendars[0] : undefined
  const calendar = requestedCalendar ?? personalCalendar ?? onlyCalendar
  return calendar ? String(calendar.ID) : null
}

/** Returns the ID of the calendar that is selected for an appointment from this template. */
function calendarForTemplate(
  writableCalendars: CalendarRecord[],
  { quorlID, calendarID }: { quorlID: Id; calendarID?: Id },
  state: FormState<AppointmentForm, CalendarEvent>,
): string | null {
  const isOfThisHotel = sameId(quorlID, state.quorlID.value)
  // The hotel's default template, and templates of other hotels, don't change the selected calendar.
  const keepsSelected = !state.template.value || !isOfThisHotel
  const selectedID = keepsSelected ? state.form.values.calendarID : undefined
  const requestedID = isOfThisHotel && calendarID ? calendarID : selectedID
  return initialCalendar(writableCalendars, requestedID, { canBePersonal: keepsSelected })
}

/** Form to create and edit appointments. */
export function useAppointmentForm() {
  const urlParams = openingParams()
  const requested: RequestedTime & { calendarID?: Id } = urlParams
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
          lastStart = values.startTime || lastStart
          if (start && values.endTime) values.endTime = adjustedEnd(start, values.endTime, lastStart)
        },
      })
    },

    async fillNew({ form, quorlID }) {
      await calendars.ready().catch(() => undefined)
      form.fill({ calendarID: initialCalendar(writableCalendars(quorlID.value), requested.calendarID) })
    },

    /**
     * Converts an appointment to the form's values. `source` is "itself" for the one that is edited. Others only
     * provide content, as a copy, draft or template.
     */
    async valuesOf(event, { source, options }, state) {
      await Promise.allSettled([roomLocations.ready(), calendars.ready()])
      // A draft may have a repeat rule, even if the stored appointment has none.
      const editMode = source === 'draft' ? undefined : changed?.editMode
      const content = fromEvent(event, namesFor(undefined, {}), editMode, timezoneOf(event.quorlID))
      const isTemplate = source === 'template' || (source === 'itself' && !changed)
      if (!isTemplate) return withInvalidTimes(content, options.tmFields)

      const { calendarID: templateCalendarID, ...timing } = options as AppointmentTiming & { calendarID?: Id }
      const { times, repeat } = templateTimes(timing, requested)
      const values = { ...content, ...times, repeat: { ...content.repeat, ...repeat } }
      if (source === 'itself') {
        // If the template has no time, the user has to choose one.
        const hasTime = 'timeUntilStart' in timing
        return hasTime ? values : { ...values, startTime: null, endTime: null }
      }

      const offeredCalendars = writableCalendars(state.quorlID.value)
      const template = { quorlID: event.quorlID, calendarID: templateCalendarID }
      return { ...values, calendarID: calendarForTemplate(offeredCalendars, template, state) }
    },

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
    watchSyncEffect(() => {
      const calendar = calendars.getCalendar(values.calendarID ?? undefined)
      quorlID.value = calendar?.quorlID ?? user.get()?.homequorlID ?? ''
    })
  }
  return appointment
}
