import { lazyComponent } from '@/core/pages/lazy.ts'
import { getDateText, getTimeStamp } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import type { FilterField, Texts } from '@/ui/list/filterFields.ts'
import type { Period } from '@api/time/periods.ts'
import { stretchOf } from '@api/analytics/stretches.ts'
import { readChoice, type Choice, type Offer } from './choice.ts'
import type { HotelGroup } from './hotelGroups.ts'

const TimespanInput = lazyComponent(() => import('@/ui/list/TimespanInput.vue'))

/** What an input asks or tells depends on all that is chosen, of which an address may leave much open. */
export const withChoice =
  <Result>(offer: Offer, tell: (choice: Choice, texts: Texts) => Result | undefined) =>
  (texts: Texts): Result | undefined => {
    const choice = readChoice(texts, offer)
    return choice && tell(choice, texts)
  }

/** One of a few, which are all in sight. */
export const oneOf = <Value extends string>(
  field: { name: string; label: string; options: { value: Value; label: string }[]; hint?: string },
  value: Value,
  write: (value: Value) => Texts,
) => ({ field: { ...field, type: 'radio' as const }, value, write })

export const hotelsOf = (
  field: { name: string; label: string },
  groups: HotelGroup[],
  chosen: HotelGroup,
  write: (group: HotelGroup) => Texts,
) => ({
  field: { ...field, type: 'choice' as const, options: groups.map(({ key, label }) => ({ value: key, label })) },
  value: chosen.key,
  write: (key: string) => write(groups.find(one => one.key === key)!),
})

type Bounds = [start: string, end: string]
export const boundsOf = ({ first, last }: Period, [start, end]: Bounds): Texts => ({
  [start]: stretchOf('day', first),
  [end]: stretchOf('day', last),
})

/** The first and the last day, each in its parameter, while they are chosen by hand. */
export const daysBetween = (bounds: Bounds, isShown: (texts: Texts) => boolean | undefined): FilterField => ({
  params: {},
  input(texts) {
    if (!isShown(texts)) return undefined
    const [start, end] = bounds
    return {
      field: { name: start, type: 'own', label: lang.t('Days', 'statistic'), component: TimespanInput },
      value: bounds.map(name => getTimeStamp(texts[name]) || null),
      write: (days: (number | null)[]) => {
        const [from = '', to = ''] = days.map(time => getDateText(time, '', true))
        return { [start]: from, [end]: to }
      },
    }
  },
})
