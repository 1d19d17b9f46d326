import { dateToDay, dayToDate } from '@/core/time/dates.ts'
import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { router } from '@/core/pages/router.ts'
import { sameId } from '@/core/text.ts'
import { toDate, toSeconds } from '@/core/time/dateTexts.ts'
import { today } from '@/core/timeZones/today.ts'
import type { Id } from '@api/common.ts'
import type { Day } from '@api/time/days.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import { computed, ref } from 'vue'
import { useRoute, type LocationQueryRaw } from 'vue-router'
import { quorlsWithFlavour } from './flavours.ts'
import { useOperationsConfig } from './qvFinishSetup.ts'

/** The hotel that was selected last. It is the default on the next page. */
const lastQuorl = ref<Id>()

/**
 * The selected day and hotel of a page with rooms or assets. Both are in its URL. `offered` returns the hotels that can
 * be selected.
 */
export function useHotelDay(flavour: Flavour, offered = quorlsWithFlavour) {
  const route = useRoute()
  const { path } = route

  const quorls = computed(() => offered(flavour))
  const query = computed((last?: Record<string, unknown>) => (last && route.path !== path ? last : { ...route.query }))
  const day = computed((): Day => {
    const parsed = toDate(query.value.day as string)
    return parsed ? dateToDay(parsed) : today(quorlID.value)
  })
  const quorlID = computed((): Id => {
    const candidates = [query.value.selectedQuorl, lastQuorl.value, currentGlobals.value?.housekeepingQuorlID] as Id[]
    const found = candidates.flatMap(ID => quorls.value.find(one => sameId(one.ID, ID)) ?? [])
    return (found[0] ?? quorls.value[0])?.ID ?? currentGlobals.value?.ID ?? 0
  })

  const isToday = computed(() => day.value === today(quorlID.value))

  function go(changes: { day?: Day; quorlID?: Id; [name: string]: unknown }) {
    const { day: wanted, quorlID: chosen, ...others } = changes
    if (chosen !== undefined) lastQuorl.value = chosen
    const next: LocationQueryRaw = { ...(query.value as LocationQueryRaw), ...(others as LocationQueryRaw) }
    if (wanted !== undefined) next.day = wanted === today(quorlID.value) ? undefined : toSeconds(dayToDate(wanted))
    if (chosen !== undefined) next.selectedQuorl = String(chosen)
    return router.replace({ query: next })
  }

  return {
    flavour,
    day,
    isToday,
    isOver: computed(() => day.value < today(quorlID.value)),
    /**
     * The day as it appears in links to other pages. Undefined if it is today, so that the page moves on to the next
     * day at midnight.
     */
    dayText: computed(() => (isToday.value ? undefined : String(toSeconds(dayToDate(day.value))))),
    quorlID,
    quorls,
    query,
    go,
    ...useOperationsConfig(() => ({ quorlID: quorlID.value, day: day.value, flavour })),
  }
}

export type HotelDay = ReturnType<typeof useHotelDay>
