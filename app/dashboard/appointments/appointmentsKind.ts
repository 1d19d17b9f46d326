import { lang } from '@/i18n/lang.ts'
import { calendars } from '@/tasks/calendar/calendars.ts'
import { getIcon } from '@/ui/icons.ts'
import { flagFilterField, type FilterField } from '@/ui/list/filterFields.ts'
import type { SettingsOf } from '@api/dashboard/records.ts'
import type { ModuleKind, ModuleOptions } from '../moduleKind.ts'
import CalendarsInput from './CalendarsInput.vue'

const isAccessible = (ID: string) => !calendars.getLoaded().length || Boolean(calendars.getCalendar(ID))
/** Drops calendars that were deleted or that the user can no longer see. An empty list means all calendars. */
export const accessibleCalendars = (chosen: string[]) => chosen.filter(isAccessible)

/** The filter for single calendars. Hidden if all calendars are selected. */
const calendarsField = (): FilterField => ({
  params: { calendars: '' },
  input: texts =>
    texts.all === '1'
      ? undefined
      : {
          field: { name: 'calendars', type: 'own', label: lang.t('Calendars', 'calendar'), component: CalendarsInput },
          value: texts.calendars!.split(',').filter(Boolean),
          write: (chosen: string[]) => ({ calendars: chosen.join(',') }),
        },
})

function options({ config }: SettingsOf<'currentAppointments'>): ModuleOptions<'currentAppointments'> {
  const selectedCalendars = accessibleCalendars(config.calendars)
  return {
    fields: [flagFilterField({ name: 'all', label: lang.t('All calendars', 'calendar') }), calendarsField()],
    texts: { all: selectedCalendars.length ? '0' : '1', calendars: selectedCalendars.join(',') },
    config: texts => ({
      ...config,
      calendars: texts.all === '1' ? [] : accessibleCalendars(texts.calendars!.split(',').filter(Boolean)),
    }),
  }
}

export const appointmentsKind: ModuleKind<'currentAppointments'> = {
  heading: () => lang.t('Current appointments', 'dashboard'),
  icon: () => getIcon('appointment'),
  options,
}
