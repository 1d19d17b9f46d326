/*
 * Offers what the chosen figures can be compared with. The first field picks the kind of
 * comparison and has `write` set all parameters that belong to it; the other two appear only for
 * `custom` days or other hotels and then refine what was written.
 */
import { lang } from '@/i18n/lang.ts'
import type { FilterField, Texts } from '@/ui/list/filterFields.ts'
import { periodBefore } from '@api/time/periods.ts'
import { compared, type Choice, type Comparison, type Offer } from './choice.ts'
import { choiceWords, comparisonName, comparisonWords } from './dayWords.ts'
import type { HotelGroup } from './hotelGroups.ts'
import { boundsOf, daysBetween, hotelsOf, oneOf, withChoice } from './inputs.ts'

/**
 * The start has to come first, as `boundsOf` and `daysBetween` go by position. Both take a mutable
 * pair, hence the copies by spread.
 */
const bounds = ['startCompare', 'endCompare'] as const

function write(comparison: Comparison, choice: Choice, [other]: HotelGroup[]): Texts {
  // Each branch of this function writes `view`, since a former `benchmark` has to go once hotels
  // are no longer compared.
  const view = choice.hotels.quorlID ? '' : 'area'
  if (!comparison) return { compareMode: '', view }
  if (comparison === 'hotels') {
    // The first of the others is only a start, which the field for other hotels can change. It
    // exists, because `hotels` is offered only if `others` isn't empty.
    return { compareMode: 'true', view: 'benchmark', quorlIDCompare: other!.quorlID, areaCompare: other!.area }
  }
  // Whoever goes on to choose the days begins with some that make sense.
  const days = choice.comparison === 'hotels' ? undefined : choice.compared?.period
  // From `yearBefore` to `custom`, the days of the year before are kept. From no comparison or
  // from `hotels`, which has no other days, it starts with the week before.
  return {
    compareMode: 'true',
    view,
    dateRangeCompare: comparison,
    ...(comparison === 'custom' && boundsOf(days ?? periodBefore('weekBefore', choice.period)!, [...bounds])),
  }
}

/** Other days of the same hotels, or the same days of others. */
export function comparisonFields(offer: Offer): FilterField[] {
  // Only the chosen group itself is left out, so a hotel can still be compared with a cluster that
  // contains it.
  const othersOf = ({ tool, hotels }: Choice) => offer.groups(tool).filter(one => one !== hotels)
  return [
    {
      params: compared,
      input: withChoice(offer, choice => {
        const others = othersOf(choice)
        const offered: Comparison[] =
          choice.periodName === 'overall' ? ['', 'custom'] : ['', 'weekBefore', 'yearBefore', 'custom']
        if (others.length) offered.push('hotels')
        return oneOf(
          {
            name: 'comparison',
            label: lang.t('Compare with', 'statistic'),
            options: offered.map(value => ({ value, label: comparisonName(value, choice.period) })),
            hint: choiceWords(choice, offer.today),
          },
          choice.comparison,
          comparison => write(comparison, choice, others),
        )
      }),
      summary: withChoice(offer, choice => comparisonWords(choice, offer.today)),
    },
    daysBetween(
      [...bounds],
      withChoice(offer, ({ comparison }) => comparison === 'custom'),
    ),
    {
      params: {},
      input: withChoice(offer, choice =>
        choice.comparison === 'hotels'
          ? hotelsOf(
              { name: 'others', label: lang.t('Other hotels', 'statistic') },
              othersOf(choice),
              choice.compared!.hotels,
              ({ quorlID, area }) => ({ quorlIDCompare: quorlID, areaCompare: area }),
            )
          : undefined,
      ),
    },
  ]
}
