import type { FilterField } from '@/ui/list/filterFields.ts'
import { searchFilterField } from '@/ui/list/filterFields.ts'
import type { ListFilters } from '@/ui/list/filters.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import { computed } from 'vue'
import CalendarFilter from './CalendarFilter.vue'
import { calendars } from './calendars.ts'
import type { CalendarView, useCalendarState } from './useCalendarState.ts'

/** A saved view of the calendar. */
interface SavedView {
  view?: CalendarView
  selectedCalendars?: Id[]
}

function summary(): string {
  const shownCount = calendars.getShown().length
  const allCount = calendars.getLoaded().length
  if (shownCount === allCount) return lang.t('All calendars', 'calendar')
  return lang.t('Calendars: %shown of %all', 'calendar', { '%shown': shownCount, '%all': allCount })
}

/** The filter by calendar. The selected calendars are stored on the device, not in the URL. */
const calendarsFilter = (): FilterField => ({
  params: {},
  input: () => ({
    field: { name: 'calendars', type: 'own', label: lang.t('By calendar', 'news'), component: CalendarFilter },
    value: undefined,
    write: () => ({}),
  }),
  summary,
})

/** Returns the filters of the calendar in the format that lists use: search words, calendars, and saved views. */
export function calendarFilters({ view, search, go }: ReturnType<typeof useCalendarState>): ListFilters {
  return {
    fields: computed(() => [searchFilterField(), calendarsFilter()]),
    texts: computed(() => ({ search: search.value })),
    chosen: computed(() => ({})),
    set: ({ search: words }) => words !== undefined && go({ search: words.trim() }),
    reset(saved: SavedView = {}) {
      calendars.showOnly(saved.selectedCalendars)
      if (saved.view && saved.view !== view.value) go({ view: saved.view })
    },
    toSave: () => ({ view: view.value, selectedCalendars: calendars.getShown() }) satisfies SavedView,
    isTouched: () => true,
  }
}
