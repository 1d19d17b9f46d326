import { ucfirst } from '@/core/text.ts'
import { relativeTime } from '@/core/time/relativeTime.ts'
import { lang } from '@/i18n/lang.ts'
import { selectFilterField, type FilterField, type FilterParams } from '@/ui/list/filterFields.ts'
import { periodText } from '@/ui/inputs/periodText.ts'

const dayOptions = [0, 1, 2, 3, 4, 5, 6, 7, 10, 14, 21, 30, 45, 60, 90, 120, 180]

const relativeDayText = (days: number) => ucfirst(relativeTime(days, 'day'))

interface RangeSettings {
  /** Key of the range in the filters. Its first and last day have the keys `…From` and `…To`. */
  name: string
  label: string
  names: string[]
  /** Label of the option for no range. Without it, there is no such option. */
  emptyLabel?: string
  /** Whether future days are offered, too. */
  includesFuture?: boolean
  /** Whether the fields are shown for these filters. Default: always. */
  isShown?: (texts: FilterParams) => boolean
}

/**
 * Returns the fields for selecting a range: either a named one, or its first and last day relative to today, so that it
 * moves on with the date.
 */
export function rangeFields({
  name,
  label,
  names,
  emptyLabel,
  includesFuture,
  isShown = () => true,
}: RangeSettings): FilterField[] {
  const fromName = `${name}From`
  const toName = `${name}To`
  const rangeOptions = [...names, 'custom'].map(value => ({ value, label: periodText(value) }))
  if (emptyLabel) rangeOptions.unshift({ value: '', label: emptyLabel })

  const pastDays = dayOptions.map(days => -days)
  const offeredDays = includesFuture ? [...pastDays, ...dayOptions.slice(1)] : pastDays
  /** Returns the options for the first or last day. None of them is before `firstDay`. */
  function dayChoices(texts: FilterParams, firstDay = -Infinity) {
    // Offer the stored values, too, since they may not be among the default options.
    const allDays = new Set([...offeredDays, Number(texts[fromName]), Number(texts[toName])])
    const sortedDays = [...allDays].filter(day => day >= firstDay).sort((a, b) => a - b)
    return sortedDays.map(day => ({ value: String(day), label: relativeDayText(day) }))
  }
  const isCustom = (texts: FilterParams) => isShown(texts) && texts[name] === 'custom'

  return [
    selectFilterField({ name, label, folded: true, options: texts => (isShown(texts) ? rangeOptions : []) }),
    selectFilterField({
      name: fromName,
      label: lang.t('From', 'calendar'),
      folded: true,
      options: texts => (isCustom(texts) ? dayChoices(texts) : []),
      // If the range would end before it starts, move its end.
      also: (value, texts) => (Number(texts[toName]) < Number(value) ? { [toName]: value } : {}),
    }),
    selectFilterField({
      name: toName,
      label: lang.t('To', 'calendar'),
      folded: true,
      // The range can't end before it starts.
      options: texts => (isCustom(texts) ? dayChoices(texts, Number(texts[fromName])) : []),
    }),
  ]
}

/** Returns the values of these fields. `range` is a name or "custom"; the days are relative to today. */
export const rangeTexts = (name: string, range: string, from: number, to: number): FilterParams => ({
  [name]: range,
  [`${name}From`]: String(from),
  [`${name}To`]: String(to),
})
