import { afterPaint } from '@/core/afterPaint.ts'
import { fixedDateText, getDateFromText } from '@/core/time/dateTexts.ts'
import { dateToDay, dayToDate } from '@/core/time/dates.ts'
import { today } from '@/core/timeZones/today.ts'
import { router } from '@/core/pages/router.ts'
import type { Day } from '@api/time/days.ts'
import { computed, watch } from 'vue'
import { useRoute, type LocationQuery } from 'vue-router'

export type CalendarView = 'month' | 'day'

interface CalendarState {
  view: CalendarView
  day: Day
  /** Search words; empty while the calendar itself is shown. */
  search: string
}

const textOf = (value: LocationQuery[string] | undefined) => (typeof value === 'string' ? value : '')

const read = ({ view, date, search }: LocationQuery): CalendarState => ({
  view: view === 'day' ? 'day' : 'month',
  day: dateToDay(getDateFromText(textOf(date)) || dayToDate(today())),
  search: textOf(search).trim(),
})
const write = ({ view, day, search }: CalendarState) => ({
  view,
  // No date means today, even after midnight.
  date: day === today() ? undefined : fixedDateText(dayToDate(day)),
  search: search || undefined,
})

/** Keeps the calendar's state in the URL, so that links and the back button work. */
export function useCalendarState() {
  const route = useRoute()
  const { path } = route
  const state = computed((previousState?: CalendarState): CalendarState => {
    // A page that is being left renders once more with the next route: keep its last state.
    if (previousState && route.path !== path) return previousState
    return read(route.query)
  })

  /** Changes the URL. Values that aren't given stay as they are. */
  function go(changes: Partial<CalendarState>) {
    const query = write({ ...state.value, ...changes })
    // While the user is typing, only the first search adds a history entry.
    const isTyping = Boolean(changes.search && state.value.search)
    void (isTyping ? router.replace({ query }) : router.push({ query }))
  }

  const isQueryMissing = () => route.path === path && !route.query.view
  /**
   * The side menu opens the calendar without a query. Replaces that URL by the full one, so that the back button leaves
   * the calendar.
   */
  async function completeUrl() {
    await afterPaint()
    if (isQueryMissing()) void router.replace({ query: write(state.value) })
  }
  watch(
    isQueryMissing,
    isMissing => {
      if (isMissing) void completeUrl()
    },
    { immediate: true },
  )
  return {
    view: computed(() => state.value.view),
    day: computed(() => state.value.day),
    search: computed(() => state.value.search),
    go,
  }
}
