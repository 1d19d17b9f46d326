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
  /** The parameters of this page. When the user leaves it, they stay as they were, until the page is gone. */
  const query = computed((previousQuery?: Record<string, unknown>) => {
    const isLeaving = route.path !== path
    return previousQuery && isLeaving ? previousQuery : { ...route.query }
  })
  const day = computed((): Day => {
    const date = toDate(query.value.day as string)
    return date ? dateToDay(date) : today(quorlID.value)
  })
  /** The hotel in the address, or else the one that was selected last, or the default one. */
  const quorlID = computed((): Id => {
    const preferredIDs = [query.value.selectedQuorl, lastQuorl.value, currentGlobals.value?.housekeepingQuorlID]
    for (const preferredID of preferredIDs as (Id | undefined)[]) {
      const preferredQuorl = quorls.value.find(({ ID }) => sameId(ID, preferredID))
      if (preferredQuorl) return preferredQuorl.ID
    }
    return quorls.value[0]?.ID ?? currentGlobals.value?.ID ?? 0
  })

  const isToday = computed(() => day.value === today(quorlID.value))

  /** Changes the day, the hotel or other parameters in the address of the page. */
  function go(changes: { day?: Day; quorlID?: Id; [name: string]: unknown }) {
    const { day: newDay, quorlID: newQuorlID, ...otherParams } = changes
    if (newQuorlID !== undefined) lastQuorl.value = newQuorlID

    const newQuery: LocationQueryRaw = { ...(query.value as LocationQueryRaw), ...(otherParams as LocationQueryRaw) }
    if (newDay !== undefined) {
      // Without a day in the address, the page shows the current day, and moves on to the next one at midnight.
      const isCurrentDay = newDay === today(quorlID.value)
      newQuery.day = isCurrentDay ? undefined : toSeconds(dayToDate(newDay))
    }
    if (newQuorlID !== undefined) newQuery.selectedQuorl = String(newQuorlID)
    return router.replace({ query: newQuery })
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
