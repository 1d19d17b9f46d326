import { getDateText, toDate, toSeconds } from '@/core/time/dateTexts.ts'
import { dateToDay, dayToDate } from '@/core/time/dates.ts'
import { lang } from '@/i18n/lang.ts'
import type { FilterField, FilterParams } from '@/ui/list/filterFields.ts'
import type { ListFilters } from '@/ui/list/filters.ts'
import { computed } from 'vue'
import { quorlsWithFlavour } from './flavours.ts'
import type { HotelDay } from './useHotelDay.ts'

/** Filter for the day, with a summary even if it is today. */
const dayFilter = ({ day: shown, isToday, go }: HotelDay): FilterField => ({
  params: {},
  input: () => ({
    field: { name: 'day', type: 'date', label: lang.t('Day', 'tasks') },
    value: toSeconds(dayToDate(shown.value)),
    write: (value: number | null) => {
      const date = toDate(value)
      if (date) go({ day: dateToDay(date) })
      return {}
    },
  }),
  summary: () => (isToday.value ? lang.t('Today', 'housekeeping') : getDateText(dayToDate(shown.value))),
})

/** Filter for the hotel, if the user works in several. `all` adds the option to see them together. */
const quorlFilter = (
  { flavour, quorls, quorlID, go }: HotelDay,
  all?: { isOn: boolean; set(on: boolean): void },
): FilterField => ({
  params: {},
  input: () =>
    quorls.value.length > 1
      ? {
          field: {
            name: 'network',
            type: 'radio',
            label: lang.t('Network', 'tasks'),
            options: [
              ...(all ? [{ value: '', label: lang.t('All', 'housekeeping') }] : []),
              ...quorls.value.map(({ ID, name }) => ({ value: String(ID), label: name })),
            ],
          },
          value: all?.isOn ? '' : String(quorlID.value),
          write: (value: string) => {
            all?.set(!value)
            if (value) go({ quorlID: value })
            return {}
          },
        }
      : undefined,
  summary: () =>
    quorlsWithFlavour(flavour).length > 1 && !all?.isOn
      ? quorls.value.find(({ ID }) => String(ID) === String(quorlID.value))?.name
      : undefined,
})

/**
 * Returns the filters for a list of work. Day and hotel aren't stored with them, because all pages with rooms share
 * these two.
 */
export function worksFilters(
  hotelDay: HotelDay,
  {
    all,
    more = () => [],
    texts = () => ({}),
    set,
    reset,
  }: {
    all?: () => { isOn: boolean; set(on: boolean): void }
    more?: () => FilterField[]
    texts?: () => FilterParams
    set?(changes: Partial<FilterParams>): void
    reset?(): void
  } = {},
): ListFilters {
  return {
    fields: computed(() => [dayFilter(hotelDay), ...more(), quorlFilter(hotelDay, all?.())]),
    texts: computed(texts),
    chosen: computed(() => ({})),
    set: changes => void (Object.keys(changes).length && set?.(changes)),
    reset: () => reset?.(),
    toSave: () => ({}),
    isTouched: () => true,
  }
}
