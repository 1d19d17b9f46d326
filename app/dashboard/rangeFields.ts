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
  const [from, to] = [`${name}From`, `${name}To`]
  const isCustom = (texts: FilterParams) => isShown(texts) && texts[name] === 'custom'
  const days = [...dayOptions.map(step => -step).toReversed(), ...(includesFuture ? dayOptions.slice(1) : [])]
  // Offer the stored values, too, since they may not be among the default options.
  const dayChoices = (texts: FilterParams, least = -Infinity) =>
    [...new Set([...days, Number(texts[from]), Number(texts[to])])]
      .filter(away => away >= least)
      .sort((a, b) => a - b)
      .map(away => ({ value: String(away), label: relativeDayText(away) }))
  return [
    selectFilterField({
      name,
      label,
      folded: true,
      options: texts =>
        isShown(texts)
          ? [
              ...(emptyLabel ? [{ value: '', label: emptyLabel }] : []),
              ...names.map(value => ({ value, label: periodText(value) })),
              { value: 'custom', label: periodText('custom') },
            ]
          : [],
    }),
    selectFilterField({
      name: from,
      label: lang.t('From', 'calendar'),
      folded: true,
      options: texts => (isCustom(texts) ? dayChoices(texts) : []),
      also: (value, texts) => (Number(texts[to]) < Number(value) ? { [to]: value } : {}),
    }),
    selectFilterField({
      name: to,
      label: lang.t('To', 'calendar'),
      folded: true,
      // The range can't end before it starts.
      options: texts => (isCustom(texts) ? dayChoices(texts, Number(texts[from])) : []),
    }),
  ]
}

export const rangeTexts = (name: string, chosen: string, from: number, to: number): FilterParams => ({
  [name]: chosen,
  [`${name}From`]: String(from),
  [`${name}To`]: String(to),
})
