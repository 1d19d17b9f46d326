import { getDateText, toDate, toSeconds } from '@/core/time/dateTexts.ts'
import { dateToDay, dayToDate } from '@/core/time/dates.ts'
import { lang } from '@/i18n/lang.ts'
import type { FilterField, FilterParams } from '@/ui/list/filterFields.ts'
import type { ListFilters } from '@/ui/list/filters.ts'
import { computed } from 'vue'
import { quorlsWithFlavour } from './flavours.ts'
import type { HotelDay } from './useHotelDay.ts'

/** Filter for the day, with a summary even if it is today. */
const dayFilter = ({ day, isToday, go }: HotelDay): FilterField => ({
  params: {},
  input: () => ({
    field: { name: 'day', type: 'date', label: lang.t('Day', 'tasks') },
    value: toSeconds(dayToDate(day.value)),
    write: (value: number | null) => {
      const date = toDate(value)
      if (date) go({ day: dateToDay(date) })
      return {}
    },
  }),
  summary: () => (isToday.value ? lang.t('Today', 'housekeeping') : getDateText(dayToDate(day.value))),
})

/**
 * Filter for the hotel, if the user works in several. `inAllHotels` tells whether the page shows the work of all hotels
 * together. It is undefined if the page can't.
 */
const quorlFilter = ({ flavour, quorls, quorlID, go }: HotelDay, inAllHotels?: boolean): FilterField => ({
  params: {},
  input() {
    if (quorls.value.length < 2) return undefined
    const options = quorls.value.map(({ ID, name }) => ({ value: String(ID), label: name }))
    // The value of "All" is empty.
    const offersAll = inAllHotels !== undefined
    if (offersAll) options.unshift({ value: '', label: lang.t('All', 'housekeeping') })
    return {
      field: { name: 'network', type: 'radio', label: lang.t('Network', 'tasks'), options },
      value: inAllHotels ? '' : String(quorlID.value),
      write(value: string) {
        void go({ quorlID: value || undefined, oneHotel: offersAll && value ? '1' : undefined })
        return {}
      },
    }
  },
  summary() {
    if (inAllHotels || quorlsWithFlavour(flavour).length < 2) return undefined
    return quorls.value.find(({ ID }) => String(ID) === String(quorlID.value))?.name
  },
})

/** The filters of a page in addition to day and hotel. */
interface PageFilters {
  inAllHotels?: () => boolean
  more: () => FilterField[]
  texts: () => FilterParams
  set(changes: Partial<FilterParams>): void
  reset(): void
}

/**
 * Returns the filters for a list of work. Day and hotel aren't stored with them, because all pages with rooms share
 * these two.
 */
export function worksFilters(hotelDay: HotelDay, pageFilters: PageFilters): ListFilters {
  const { inAllHotels, more, texts, set, reset } = pageFilters
  return {
    fields: computed(() => [dayFilter(hotelDay), ...more(), quorlFilter(hotelDay, inAllHotels?.())]),
    texts: computed(texts),
    chosen: computed(() => ({})),
    set(changes) {
      // Day and hotel change the address themselves, and have no parameters here.
      if (Object.keys(changes).length) set(changes)
    },
    reset,
    toSave: () => ({}),
    isTouched: () => true,
  }
}
