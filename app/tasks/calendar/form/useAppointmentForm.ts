import { appHistory } from '@/core/appHistory.ts'
import { getItemURL } from '@/core/entryTypes.ts'
import { router } from '@/core/router.ts'
import { useEditLock } from '@/entries/form/useEditLock.ts'
import { useEntryForm } from '@/entries/form/useEntryForm.ts'
import { lang } from '@/i18n/lang.ts'
import type { AppointmentEditAnswer, CalendarEvent } from '@api/calendar.ts'
import { appointmentContent } from './appointmentContent.ts'
import { appointmentFormState } from './appointmentFormState.ts'
import { appointmentSaving } from './appointmentSaving.ts'

/** Writing and changing appointments. */
export function useAppointmentForm() {
  const state = appointmentFormState()
  const { opened, changed, form, quorlID, quorlName, template, files } = state
  const leave = () => appHistory.goBack() || router.replace('/calendar')

  const entryForm = useEntryForm<CalendarEvent, AppointmentEditAnswer>({
    files,
    ...appointmentContent(state, useEditLock(leave)),
    ...appointmentSaving(state),
    opened,
    isChange: Boolean(changed),
    kind: 'calendar',
    quorlID: () => quorlID.value,
    template,
    titles: () => [lang.t('New appointment', 'tasks'), lang.t('Edit appointment', 'tasks')],
    place: () => quorlName.value,
    saveText: () => lang.t('Save', 'calendar'),
    isChanged: () => form.changed || files.uploadApi.value.ticket !== null,
    snapshot: () => JSON.stringify([form.values, files.uploadApi.value.uploaded.map(({ ID }) => ID)]),
    entryOf: ({ event }) => ({ item: event, url: getItemURL(event) }),
    leave,
  })
  return { ...state, ...entryForm, uploadApi: files.uploadApi }
}

export type AppointmentFormApi = ReturnType<typeof useAppointmentForm>
