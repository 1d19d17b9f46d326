import { ajax } from '@/core/ajax.ts'
import { roomLocations } from '@/core/trees.ts'
import type { useEditLock } from '@/entries/form/useEditLock.ts'
import type { ContentRole } from '@/entries/form/useFormContent.ts'
import { queuedFile } from '@/entries/uploads/queuedFile.ts'
import type { AppointmentDetailAnswer, CalendarEvent } from '@api/calendar.ts'
import type { Id } from '@api/common.ts'
import type { TemplateRecord } from '@api/templates.ts'
import { namesFor } from '../../form/names.ts'
import { calendars } from '../calendars.ts'
import type { AppointmentFormState } from './appointmentFormState.ts'
import { fromEvent } from './appointmentRequest.ts'
import { templateTimes, withUndecided, type AppointmentTiming } from './appointmentTimes.ts'

const filesOf = ({ attachementPoolID = 0, attachements }: CalendarEvent) => ({ attachementPoolID, attachements })

/** Fills the form: with the appointment that is changed, or with what a draft, a template and the way here say. */
export function appointmentContent(state: AppointmentFormState, lock: ReturnType<typeof useEditLock>) {
  const { wanted, changed, place, entry, form, template, files, timezone, know, calendarFor } = state
  const { values } = form

  async function valuesOf(event: CalendarEvent) {
    await roomLocations.ready().catch(() => undefined)
    return fromEvent(event, namesFor(undefined, {}), changed?.editMode, timezone.value)
  }

  async function openEntry() {
    const { taskID, dayID } = changed!
    const read = ajax('calendar2/detail').post<AppointmentDetailAnswer>({ taskID, dayID })
    const { event, isLocked } = await read
    know(event)
    entry.value = event
    place.value = String(event.quorlID)
    form.fill(await valuesOf(event))
    files.begin(filesOf(event), { taskID, dayID })
    void lock.take({ itemType: 'task', itemID: taskID, quorlID: event.quorlID }, isLocked)
  }

  async function read(taskID: Id) {
    const answer = ajax(`calendar2/detail?taskID=${taskID}&dayID=0`).get<AppointmentDetailAnswer>(false)
    return know((await answer).event)
  }

  async function fill(event: CalendarEvent, role: ContentRole, record: TemplateRecord) {
    if (role !== 'template') place.value = String(event.quorlID)
    await calendars.ready().catch(() => undefined)
    const content = await valuesOf(event)
    if (role !== 'template') {
      form.fill(withUndecided(content, record.options.tmFields))
      return files.begin(filesOf(event), role === 'itself' ? { taskID: event.taskID, dayID: 0 } : undefined)
    }
    const options = record.options as AppointmentTiming & { calendarID?: Id }
    const { times, repeat } = templateTimes(options, wanted)
    // Only the hotel's own one leaves her the calendar that she has.
    const isChosen = template.value === record
    form.fill({
      ...content,
      ...times,
      repeat: { ...content.repeat, ...repeat },
      calendarID: calendarFor(options.calendarID ?? (isChosen ? undefined : values.calendarID), !isChosen),
    })
    await files.beginTemplate(filesOf(event))
  }

  async function begin() {
    const waiting = queuedFile.take()
    if (waiting) void files.uploadApi.value.uploadAll([waiting])
    await calendars.ready().catch(() => undefined)
    form.fill({ calendarID: calendarFor(wanted.calendarID) })
  }

  return { begin, openEntry, read, fill }
}
