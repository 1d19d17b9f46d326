import { afterPaint } from '@/core/afterPaint.ts'
import { getDateFromText, getDateText } from '@/core/time/dateTexts.ts'
import { localDay, onDay } from '@/core/time/dates.ts'
import { today } from '@/core/timeZones/today.ts'
import { router } from '@/core/pages/router.ts'
import type { Day } from '@api/time/days.ts'
import { computed, watch } from 'vue'
import { useRoute, type LocationQuery } from 'vue-router'

export type CalendarView = 'month' | 'day'

interface Place {
  view: CalendarView
  day: Day
  /** Words that appointments are searched by; empty while the calendar itself shows. */
  search: string
}

const textOf = (value: LocationQuery[string] | undefined) => (typeof value === 'string' ? value : '')

const read = ({ view, date, search }: LocationQuery): Place => ({
  view: view === 'day' ? 'day' : 'month',
  day: localDay(getDateFromText(textOf(date)) || onDay(today())),
  search: textOf(search).trim(),
})
const write = ({ view, day, search }: Place) => ({
  view,
  // Today's calendar follows over midnight.
  date: day === today() ? undefined : getDateText(onDay(day), '', true),
  search: search || undefined,
})

/** What the calendar shows is its address: a link carries it, and every step can be taken back. */
export function useCalendarPlace() {
  const route = useRoute()
  const { path } = route
  // A screen that is being left still draws once more, with the new route before it.
  const place = computed((last?: Place): Place => (last && route.path !== path ? last : read(route.query)))

  function go(changes: Partial<Place>) {
    const query = write({ ...place.value, ...changes })
    // Whoever types on goes back to where she began.
    const isTyping = Boolean(changes.search && place.value.search)
    void (isTyping ? router.replace({ query }) : router.push({ query }))
  }

  // Who comes by the menu begins with today's month, and goes back from there to where she came from.
  const isBare = () => route.path === path && !route.query.view
  async function complete() {
    await afterPaint()
    if (isBare()) void router.replace({ query: write(place.value) })
  }
  watch(isBare, is => is && void complete(), { immediate: true })
  return {
    view: computed(() => place.value.view),
    day: computed(() => place.value.day),
    search: computed(() => place.value.search),
    go,
  }
}
