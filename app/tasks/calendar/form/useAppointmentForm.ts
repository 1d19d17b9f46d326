import { quorls } from '@/core/house/quorls.ts'
import { roomLocations } from '@/core/house/trees.ts'
import { membership } from '@/core/people/membership.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import type { DayName } from '@/entries/form/entryFormKind.ts'
import { givenToForm } from '@/entries/form/formOpening.ts'
import { useEntryForm } from '@/entries/form/useEntryForm.ts'
import { submitSeries } from '@/entries/repeats/submitSeries.ts'
import { usedTags } from '@/entries/usedTags.ts'
import { lang } from '@/i18n/lang.ts'
import type { CalendarEvent, CalendarRecord } from '@api/tasks/calendar.ts'
import type { Id } from '@api/common.ts'
import { watchSyncEffect } from 'vue'
import { dayEntries, dayToChange, needsCreater, remindsCreater, timezoneOf, type DayAnswer } from '../../dayEntries.ts'
import { namesFor } from '../../form/names.ts'
import { repeats } from '../../repeatText.ts'
import { calendars } from '../calendars.ts'
import { appointmentFields } from './appointmentFields.ts'
import {
  appointmentTiming,
  endFor,
  newAppointmentForm,
  templateTimes,
  undecidedTimes,
  wantedTimes,
  withUndecided,
  type AppointmentForm,
  type AppointmentTiming,
  type WantedTime,
} from './appointmentForm.ts'
import { fromEvent, toRequest } from './appointmentRequest.ts'

/** Writing and changing appointments. */
export function useAppointmentForm() {
  const given = givenToForm()
  const wanted: WantedTime & { calendarID?: Id } = given
  const changed = dayToChange(given)
  const tags = usedTags('calendar2')
  /** The address names none of her hotels, so any will do. */
  const isAnywhere = !changed && !quorls.get()?.[given.quorlID ?? '']

  const offeredIn = (quorlID: Id) =>
    (isAnywhere ? membership.getSortedQuorls().map(({ ID }) => ID) : [quorlID]).flatMap(calendars.getWritable)

  /** The calendar that is asked for, if she may write in it; else her own, or the only one. */
  function calendarFor(quorlID: Id, wish?: Id | null, mayBeOwn = true): string | null {
    const offered = offeredIn(quorlID)
    const isOwn = ({ personalCalendarForUser: ID }: CalendarRecord) => mayBeOwn && sameId(ID, user.get()?.ID)
    const found =
      offered.find(({ ID }) => sameId(ID, wish)) ??
      offered.find(isOwn) ??
      (offered.length === 1 ? offered[0] : undefined)
    return found ? String(found.ID) : null
  }

  /** The last start that could be read. */
  let lastStart: number | null = null

  const appointment = useEntryForm<AppointmentForm, CalendarEvent, DayAnswer<CalendarEvent>, DayName>({
    ...dayEntries<CalendarEvent>('calendar2/detail'),
    word: () => 'CALENDAR',
    templateKind: () => 'calendar',
    titles: () => [lang.t('New appointment', 'tasks'), lang.t('Edit appointment', 'tasks')],
    changed,
    empty: newAppointmentForm(wantedTimes(wanted)),

    fields(values, { quorlID, entry: { value: entry } }) {
      const offered = offeredIn(quorlID.value)
      const former = calendars.getCalendar(entry?.calendarID)
      return appointmentFields(values, {
        quorlID: quorlID.value,
        calendars: former && !offered.includes(former) ? [former, ...offered] : offered,
        calendar: calendars.getCalendar(values.calendarID ?? undefined),
        isOneOfMany: changed?.editMode === 'onlyMe' && Boolean(entry && repeats(entry)),
        needsCreater: needsCreater(entry),
        remindsCreater: remindsCreater(entry),
        usedTags: tags,
        // What comes from elsewhere, such as a template or a colleague's change, has an end of its own.
        beforeStart(start) {
          lastStart = values.startTime || lastStart
          if (start && values.endTime) values.endTime = endFor(start, values.endTime, lastStart)
        },
      })
    },

    async begin({ form, quorlID }) {
      await calendars.ready().catch(() => undefined)
      form.fill({ calendarID: calendarFor(quorlID.value, wanted.calendarID) })
    },

    async valuesOf(event, { as, options }, { quorlID, template, form }) {
      await Promise.allSettled([roomLocations.ready(), calendars.ready()])
      // A draft may repeat what stands alone until now.
      const editMode = as === 'draft' ? undefined : changed?.editMode
      const content = fromEvent(event, namesFor(undefined, {}), editMode, timezoneOf(event.quorlID))
      const isTemplate = as === 'template' || (as === 'itself' && !changed)
      if (!isTemplate) return withUndecided(content, options.tmFields)
      const { calendarID, ...timing } = options as AppointmentTiming & { calendarID?: Id }
      const { times, repeat } = templateTimes(timing, wanted)
      const timed = { ...content, ...times, repeat: { ...content.repeat, ...repeat } }
      // Without a time, whoever uses it chooses one.
      if (as === 'itself') return 'timeUntilStart' in timing ? timed : { ...timed, startTime: null, endTime: null }
      // Only the hotel's own one, and those of other hotels, leave her the calendar that she has.
      const isHere = sameId(event.quorlID, quorlID.value)
      const keepsOwn = !template.value || !isHere
      const wish = (isHere && calendarID) || (keepsOwn ? form.values.calendarID : undefined)
      return { ...timed, calendarID: calendarFor(quorlID.value, wish, keepsOwn) }
    },

    request: (values, saving, { entry }) => ({
      path: 'calendar2/edit',
      body: toRequest(values, {
        ...saving,
        wasRepeated: Boolean(entry.value && repeats(entry.value)),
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
      ...(role === 'draft' ? { tmFields: undecidedTimes(values) } : appointmentTiming(values)),
    }),
  })

  const { quorlID, form } = appointment
  const { values } = form
  if (isAnywhere) {
    watchSyncEffect(() => {
      const calendar = calendars.getCalendar(values.calendarID ?? undefined)
      quorlID.value = calendar?.quorlID ?? user.get()?.homequorlID ?? ''
    })
  }
  return appointment
}
