import { quorls } from '@/core/org/quorls.ts'
import { selectFilterField, type FilterField, type FilterParams } from '@/ui/list/filterFields.ts'
import type { Id } from '@api/common.ts'

interface HotelSettings {
  name: string
  label: string
  /** The accessible hotels, after an option with an empty value. */
  hotels: { value: string; label: string }[]
  /** The stored value. */
  stored?: Id
  /** Name of the field whose hotel is the default for this one. */
  defaultFrom?: string
  /** Whether the field is shown. */
  isShown?: (texts: FilterParams) => boolean
}

/**
 * A field for a hotel, shown if there are several. It also offers a stored hotel that is no longer accessible, which
 * explains why the module is empty.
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
  function optionsFor(texts: FilterParams) {
    const like = options.find(({ value }) => value && value === texts[defaultFrom])
    if (!like) return options
    const others = options.filter(option => option.value && (option !== like || option.value === texts[name]))
    return [{ ...like, value: '' }, ...others]
  }
  return selectFilterField({
    name,
    label,
    folded: true,
    options: texts => (options.length > 2 && isShown(texts) ? optionsFor(texts) : []),
  })
}
