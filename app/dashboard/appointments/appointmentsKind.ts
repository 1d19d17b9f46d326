import { lang } from '@/i18n/lang.ts'
import { calendars } from '@/tasks/calendar/calendars.ts'
import { getIcon } from '@/ui/icons.ts'
import { flag, type FilterField } from '@/ui/list/filterFields.ts'
import type { SettingsOf } from '@api/dashboard/records.ts'
import type { ModuleKind, ModuleOptions } from '../moduleKind.ts'
import CalendarsInput from './CalendarsInput.vue'

const isOpen = (ID: string) => !calendars.getLoaded().length || Boolean(calendars.getCalendar(ID))
/** Without those that are gone, or closed to her by now. When none is left it is all that she sees. */
export const openCalendars = (chosen: string[]) => chosen.filter(isOpen)

/** Some calendars, unless it is all of them. */
const whichCalendars = (): FilterField => ({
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
  const chosen = openCalendars(config.calendars)
  return {
    fields: [flag({ name: 'all', label: lang.t('All calendars', 'calendar') }), whichCalendars()],
    texts: { all: chosen.length ? '0' : '1', calendars: chosen.join(',') },
    config: texts => ({
      ...config,
      calendars: texts.all === '1' ? [] : openCalendars(texts.calendars!.split(',').filter(Boolean)),
    }),
  }
}

export const appointmentsKind: ModuleKind<'currentAppointments'> = {
  heading: () => lang.t('Current appointments', 'dashboard'),
  icon: () => getIcon('appointment'),
  options,
}
