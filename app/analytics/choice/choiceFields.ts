/*
 * Builds the filter fields with which figures are chosen: tool, hotels, days, comparison and
 * averages. Each field is made for one offer and reads the current choice from the texts of the
 * address on every call, through `withChoice`, so nothing is stored here. Conditions are added
 * from outside by `onlyFor`, in part one around the other, and a field shows only while all
 * conditions around it hold.
 */
import { lcfirst } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { choice, flag, type FilterField, type Texts } from '@/ui/list/filterFields.ts'
import { days, ownHotel, places, type Choice, type Offer } from './choice.ts'
import { comparisonFields } from './comparisonFields.ts'
import { periodName, periodWords } from './dayWords.ts'
import { hasDays } from './figureTools.ts'
import { hotelWords, isCluster } from './hotelGroups.ts'
import { boundsOf, daysBetween, hotelsOf, oneOf, withChoice } from './inputs.ts'

/**
 * They are offered in this order, and each value goes into `dateRange` as it stands. `custom` is
 * more than a name: it also writes `start` and `end`, brings up the input for the days and is
 * summed up by its dates.
 */
export const periods = [
  'yesterday',
  'lastWeek',
  'lastMonth',
  'last7Days',
  'lastDays_30',
  'lastDays_60',
  'lastDays_90',
  'lastDays_180',
  'overall',
  'custom',
]

/**
 * The summary leaves out the group that `ownHotel` returns. It is compared by identity, so the
 * choice has to hold the very object that the offer lists, not a copy.
 */
const hotelField = (offer: Offer): FilterField => ({
  params: places,
  input: withChoice(offer, ({ tool, hotels }, { view }) => {
    // Picking hotel 2 writes `quorlID` "2" with an empty `area` and `view`; picking cluster 5
    // writes `area` "5", an empty `quorlID` and `view` "area". Both IDs are written each time, so
    // that none is left from the former choice. A `benchmark` view stays, or else the comparison
    // of hotels would end here.
    const groups = offer.groups(tool)
    if (groups.length < 2) return undefined
    const field = { name: 'hotels', label: lang.t('Hotels', 'statistic') }
    return hotelsOf(field, groups, hotels, ({ quorlID, area }) => ({
      quorlID,
      area,
      view: view === 'benchmark' ? view : quorlID ? '' : 'area',
    }))
  }),
  summary: withChoice(offer, ({ tool, hotels }) =>
    hotels === ownHotel(offer.groups(tool)) ? undefined : hotelWords(hotels),
  ),
})

/**
 * Changing to `custom` also writes the bounds of the period chosen so far, so the input for the
 * days starts from it. For other names the spread of `false` adds nothing.
 */
const periodField = (offer: Offer): FilterField => ({
  params: days,
  input: withChoice(offer, ({ periodName: name, period }) => {
    // A link may name one that isn't offered.
    const names = periods.includes(name) ? periods : [name, ...periods]
    // An unlisted name comes first, as an eleventh option, so that the radio group has one that
    // matches its value.
    const options = names.map(value => ({ value, label: periodName(value) }))
    return oneOf({ name: 'dateRange', label: lang.t('Period', 'statistic'), options }, name, dateRange => ({
      dateRange,
      ...(dateRange === 'custom' && boundsOf(period, ['start', 'end'])),
    }))
  }),
  summary: withChoice(offer, ({ periodName: name, period }) =>
    name === 'custom' ? periodWords(period, offer.today) : lcfirst(periodName(name)),
  ),
})

/** Asked and told only where it makes a difference. */
const onlyFor = (
  offer: Offer,
  isMeant: (choice: Choice, texts: Texts) => boolean,
  field: FilterField,
): FilterField => ({
  ...field,
  input: withChoice(offer, (choice, texts) => (isMeant(choice, texts) ? field.input?.(texts) : undefined)),
  summary: withChoice(offer, (choice, texts) => (isMeant(choice, texts) ? field.summary?.(texts) : undefined)),
})

/** How complete checklists were is neither compared nor told by day or hotel. */
const areChecklists = ({ tool }: Choice, { tab }: Texts) => tool.key === 'tasks2' && tab === 'checklists'

/** What can be chosen, in the order of the sheet. */
export function choiceFields(offer: Offer): FilterField[] {
  const ofFigures = [
    ...comparisonFields(offer),
    flag({ name: 'showAverage', label: lang.t('Average per day', 'statistic') }),
    onlyFor(
      offer,
      ({ hotels }) => isCluster(hotels),
      flag({ name: 'avgPerQuorl', label: lang.t('Average per hotel', 'statistic') }),
    ),
  ]
  // The period stays outside the condition on checklists: there, only the comparison and the
  // averages go.
  const ofDays = [
    periodField(offer),
    daysBetween(['start', 'end'], ({ dateRange }) => dateRange === 'custom'),
    ...ofFigures.map(field => onlyFor(offer, (...chosen) => !areChecklists(...chosen), field)),
  ]
  // For `member`, `hasDays` takes away all that comes from `ofDays`. The entry with `tab` has no
  // input; it declares the parameter that `areChecklists` reads.
  return [
    choice({
      name: 'type',
      label: lang.t('What', 'statistic'),
      options: offer.tools.map(({ type, name }) => ({ value: type, label: name })),
      told: 'always',
    }),
    hotelField(offer),
    { params: { tab: '' }, isApart: true },
    ...ofDays.map(field => onlyFor(offer, ({ tool }) => hasDays(tool), field)),
  ]
}
