import { ucfirst } from '@/core/text.ts'
import { relativeTime } from '@/core/time/relativeTime.ts'
import { lang } from '@/i18n/lang.ts'
import { choice, type FilterField, type Texts } from '@/ui/list/filterFields.ts'
import { periodText } from '@/ui/inputs/periodText.ts'

const steps = [0, 1, 2, 3, 4, 5, 6, 7, 10, 14, 21, 30, 45, 60, 90, 120, 180]

const awayText = (days: number) => ucfirst(relativeTime(days, 'day'))

interface RangeSettings {
  /** The parameter that holds the name of the range; its days stand beside it. */
  name: string
  label: string
  names: string[]
  /** What choosing no days is called, where that can be chosen. */
  none?: string
  /** Days that haven't come yet can be chosen, too. */
  ahead?: boolean
  /** Whether it is asked for at all. */
  when?: (texts: Texts) => boolean
}

/** Some days by name, or from one to another, both counted from today: the board moves on with the days. */
export function rangeFields({ name, label, names, none, ahead, when = () => true }: RangeSettings): FilterField[] {
  const [from, to] = [`${name}From`, `${name}To`]
  const isCustom = (texts: Texts) => when(texts) && texts[name] === 'custom'
  const days = [...steps.map(step => -step).toReversed(), ...(ahead ? steps.slice(1) : [])]
  // A stored one may be none of those that are offered.
  const offered = (texts: Texts, least = -Infinity) =>
    [...new Set([...days, Number(texts[from]), Number(texts[to])])]
      .filter(away => away >= least)
      .sort((a, b) => a - b)
      .map(away => ({ value: String(away), label: awayText(away) }))
  return [
    choice({
      name,
      label,
      folded: true,
      options: texts =>
        when(texts)
          ? [
              ...(none ? [{ value: '', label: none }] : []),
              ...names.map(value => ({ value, label: periodText(value) })),
              { value: 'custom', label: periodText('custom') },
            ]
          : [],
    }),
    choice({
      name: from,
      label: lang.t('From', 'calendar'),
      folded: true,
      options: texts => (isCustom(texts) ? offered(texts) : []),
      also: (value, texts) => (Number(texts[to]) < Number(value) ? { [to]: value } : {}),
    }),
    choice({
      name: to,
      label: lang.t('To', 'calendar'),
      folded: true,
      // What ends before it begins can't be chosen.
      options: texts => (isCustom(texts) ? offered(texts, Number(texts[from])) : []),
    }),
  ]
}

export const rangeTexts = (name: string, chosen: string, from: number, to: number): Texts => ({
  [name]: chosen,
  [`${name}From`]: String(from),
  [`${name}To`]: String(to),
})
