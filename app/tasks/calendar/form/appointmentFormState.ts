import { people } from '@/core/people.ts'
import { quorls } from '@/core/quorls.ts'
import { sameId } from '@/core/text.ts'
import { user } from '@/core/user.ts'
import { formFiles } from '@/entries/form/formFiles.ts'
import { formOpening, givenToForm } from '@/entries/form/formOpening.ts'
import { useForm } from '@/ui/inputs/useForm.ts'
import type { AttachmentRecord } from '@api/attachments.ts'
import type { AppointmentEditAnswer, CalendarEvent, CalendarRecord } from '@api/calendar.ts'
import type { Id } from '@api/common.ts'
import type { TemplateRecord } from '@api/templates.ts'
import { computed, ref, shallowRef, watch } from 'vue'
import { calendars } from '../calendars.ts'
import { appointmentFields } from './appointmentFields.ts'
import { newAppointmentForm, type AppointmentForm } from './appointmentForm.ts'
import type { SaveContext } from './appointmentRequest.ts'
import { wantedTimes, type WantedTime } from './appointmentTimes.ts'

const hour = 3600

/** What the form of an appointment is about, and what stands in it. */
export function appointmentFormState() {
  const given = givenToForm()
  const opened = formOpening<AppointmentEditAnswer>(given)
  const wanted: WantedTime & { calendarID?: Id } = given
  const { taskID, dayID = 0, editMode } = given
  const changed: SaveContext['changed'] = Number(taskID)
    ? { taskID: taskID!, dayID, editMode: editMode === 'future' ? 'future' : 'onlyMe' }
    : undefined

  /** Where it is to stand; nothing as long as any of her hotels will do. */
  const place = ref(quorls.get()?.[given.quorlID ?? ''] && given.quorlID)
  /** The appointment that is changed, as it was when the form was opened. */
  const entry = shallowRef<CalendarEvent>()

  const offered = computed(() =>
    place.value
      ? calendars.getWritable(place.value)
      : user.getSortedQuorls().flatMap(({ ID }) => calendars.getWritable(ID)),
  )
  const form = useForm<AppointmentForm>(newAppointmentForm(wantedTimes(wanted)), values => {
    const former = calendars.getCalendar(entry.value?.calendarID)
    const isMore = former && !offered.value.includes(former)
    return appointmentFields(values, {
      quorlID: quorlID.value,
      calendars: isMore ? [former, ...offered.value] : offered.value,
      calendar: calendar.value,
      isOneOfMany: changed?.editMode === 'onlyMe' && (entry.value?.repeat?.type ?? 'noRepeat') !== 'noRepeat',
      needsCreater: Boolean(entry.value && people.hasLeft(entry.value.createrID, entry.value.quorlID)),
    })
  })
  const { values } = form
  const calendar = computed((): CalendarRecord | undefined => calendars.getCalendar(values.calendarID ?? undefined))
  const quorlID = computed((): Id => place.value ?? calendar.value?.quorlID ?? user.get()?.homequorlID ?? '')

  watch(
    () => values.startTime,
    start => {
      if (start && values.endTime && start > values.endTime) values.endTime = start + hour
    },
  )

  /** The files of whatever this form is saved to, by its number. */
  const filesThere = new Map<string, AttachmentRecord[]>()

  return {
    opened,
    wanted,
    changed,
    place,
    entry,
    form,
    quorlID,
    quorlName: computed(() => quorls.getName(quorlID.value)),
    timezone: computed(() => quorls.get()?.[quorlID.value]?.timezone),
    template: shallowRef<TemplateRecord>(),
    files: formFiles('tasks/attachement', () => ({ quorlID: quorlID.value })),

    filesThere,
    know(event: CalendarEvent): CalendarEvent {
      filesThere.set(String(event.taskID), event.attachements)
      return event
    },

    /** The calendar that is asked for, if she may write in it; else her own, or the only one. */
    calendarFor(wish?: Id | null, mayBeOwn = true): string | null {
      const [only, ...others] = offered.value
      const isOwn = ({ personalCalendarForUser: ID }: CalendarRecord) => mayBeOwn && sameId(ID, user.get()?.ID)
      const found =
        offered.value.find(({ ID }) => sameId(ID, wish)) ??
        offered.value.find(isOwn) ??
        (others.length ? undefined : only)
      return found ? String(found.ID) : null
    },
  }
}

export type AppointmentFormState = ReturnType<typeof appointmentFormState>
