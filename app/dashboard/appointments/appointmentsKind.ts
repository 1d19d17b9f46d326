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
  input(texts) {
    if (texts.all === '1') return undefined
    return {
      field: { name: 'calendars', type: 'own', label: lang.t('Calendars', 'calendar'), component: CalendarsInput },
      value: parseIDs(texts.calendars),
      write: (selectedIDs: string[]) => ({ calendars: selectedIDs.join(',') }),
    }
  },
})

/** Parses the IDs in a filter, such as "3,7". */
const parseIDs = (text = '') => text.split(',').filter(Boolean)

function options({ config }: SettingsOf<'currentAppointments'>): ModuleOptions<'currentAppointments'> {
  const selectedCalendars = accessibleCalendars(config.calendars)
  return {
    fields: [flagFilterField({ name: 'all', label: lang.t('All calendars', 'calendar') }), calendarsField()],
    texts: { all: selectedCalendars.length ? '0' : '1', calendars: selectedCalendars.join(',') },
    config: texts => ({
      ...config,
      calendars: texts.all === '1' ? [] : accessibleCalendars(parseIDs(texts.calendars)),
    }),
  }
}

export const appointmentsKind: ModuleKind<'currentAppointments'> = {
  heading: () => lang.t('Current appointments', 'dashboard'),
  icon: () => getIcon('appointment'),
  options,
}
