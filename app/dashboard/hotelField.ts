import { quorls } from '@/core/org/quorls.ts'
import { selectFilterField, type FilterField, type FilterParams } from '@/ui/list/filterFields.ts'
import type { Id } from '@api/common.ts'

interface HotelSettings {
  name: string
  label: string
  /** The accessible hotels. The first option has an empty value. */
  hotels: { value: string; label: string }[]
  /** The hotel that is currently set. It is offered even if it is no longer accessible. */
  stored?: Id
  /** Name of the field whose hotel is the default for this one. */
  defaultFrom?: string
  /** Whether the field is shown. */
  isShown?: (texts: FilterParams) => boolean
}

/**
 * Returns the field to select a hotel, shown if there are several. It also offers the stored hotel if it is no longer
 * accessible, to explain why the module is empty.
 */
export function hotelField({
  name,
  label,
  hotels,
  stored = '',
  defaultFrom = '',
  isShown = () => true,
}: HotelSettings): FilterField {
  const isAccessible = hotels.some(({ value }) => value === String(stored))
  const options = isAccessible ? hotels : [...hotels, { value: String(stored), label: quorls.getName(stored) }]

  /** Returns the options. With `defaultFrom`, the empty value has the name of the hotel that is selected there. */
  function optionsFor(texts: FilterParams) {
    const defaultHotel = options.find(({ value }) => value && value === texts[defaultFrom])
    if (!defaultHotel) return options
    const selectedHotel = texts[name]
    const otherOptions = options.filter(option => {
      if (!option.value) return false
      // Don't offer the default hotel twice, unless it is selected by its own value.
      return option !== defaultHotel || option.value === selectedHotel
    })
    return [{ ...defaultHotel, value: '' }, ...otherOptions]
  }

  return selectFilterField({
    name,
    label,
    folded: true,
    options: texts => (options.length > 2 && isShown(texts) ? optionsFor(texts) : []),
  })
}
