import type { Texts } from '@/ui/list/filterFields.ts'
import { readDay, type Day } from '@api/time/days.ts'
import { figurePeriod, periodBefore, type Period } from '@api/time/periods.ts'
import type { FigureTool } from './figureTools.ts'
import { isCluster, type HotelGroup } from './hotelGroups.ts'

/** What there is to choose from. */
export interface Offer {
  tools: FigureTool[]
  groups(tool: FigureTool): HotelGroup[]
  today: Day
}

export type Comparison = '' | 'weekBefore' | 'yearBefore' | 'custom' | 'hotels'

/** What somebody looks at. */
export interface Choice {
  tool: FigureTool
  hotels: HotelGroup
  periodName: string
  period: Period
  comparison: Comparison
  /** The same days for other hotels, or other days for the same ones. */
  compared?: { hotels: HotelGroup; period: Period }
  /** In place of totals. */
  showAverage: boolean
  perQuorl: boolean
}

/** The parameters of an address, each with the text that stands for an absent one. */
export const places = { quorlID: '', area: '', view: '' }
export const days = { dateRange: '', start: '', end: '' }
export const compared = {
  compareMode: '',
  dateRangeCompare: '',
  startCompare: '',
  endCompare: '',
  quorlIDCompare: '',
  areaCompare: '',
}

const usualPeriod = 'lastDays_30'

/** The one in which she is at work, if she may see its figures. */
export const ownHotel = (groups: HotelGroup[]) => groups.find(one => one.quorlID)

/** The hotels that an address names: hers when it names none. */
function namedHotels(groups: HotelGroup[], { quorlID, area, view }: Texts): HotelGroup | undefined {
  if (quorlID && view !== 'area') return groups.find(one => one.quorlID === quorlID)
  // Some links name a single hotel as a cluster.
  if (area) return groups.find(one => one.area === area) ?? groups.find(one => one.quorlID === area)
  return view ? groups[0] : ownHotel(groups)
}

/** Either bound may be open, and what hasn't come yet would only thin the averages out. */
function chosenDays(start = '', end = '', begin: Day, today: Day): Period | undefined {
  const [from, to] = [readDay(start), readDay(end)]
  if (from === undefined && to === undefined) return undefined
  const [first, last] = [from ?? Math.min(begin, to!), to ?? Math.max(from!, today)].sort((a, b) => a - b)
  return { first: first!, last: Math.max(first!, Math.min(last!, today)) }
}

function comparisonIn({ compareMode, view, dateRangeCompare = '' }: Texts): Comparison {
  if (!compareMode) return ''
  if (view === 'benchmark') return 'hotels'
  return dateRangeCompare === 'yearBefore' || dateRangeCompare === 'custom' ? dateRangeCompare : 'weekBefore'
}

/** Reads an address. Nothing when it names hotels whose figures are not open to her. */
export function readChoice(texts: Texts, offer: Offer): Choice | undefined {
  const { tools, today } = offer
  const tool = tools.find(one => one.type === texts.type) ?? tools.find(one => one.key === texts.type) ?? tools[0]
  const groups = tool ? offer.groups(tool) : []
  const hotels = namedHotels(groups, texts)
  if (!tool || !hotels) return undefined

  const { begin } = hotels
  const named = (name = '', start?: string, end?: string) =>
    name === 'custom' ? chosenDays(start, end, begin, today) : figurePeriod(name, today, begin)
  const period = named(texts.dateRange, texts.start, texts.end)
  const choice: Choice = {
    tool,
    hotels,
    periodName: period ? texts.dateRange! : usualPeriod,
    period: period ?? figurePeriod(usualPeriod, today, begin)!,
    comparison: '',
    showAverage: texts.showAverage === '1',
    perQuorl: texts.avgPerQuorl === '1' && isCluster(hotels),
  }

  const comparison = comparisonIn(texts)
  if (comparison === 'hotels') {
    const others = namedHotels(groups, { quorlID: texts.quorlIDCompare!, area: texts.areaCompare!, view: 'benchmark' })
    if (!others || others === hotels) return choice
    return { ...choice, comparison, compared: { hotels: others, period: choice.period } }
  }
  // Before the beginning there was nothing.
  const before =
    comparison === 'custom'
      ? named(comparison, texts.startCompare, texts.endCompare)
      : choice.periodName !== 'overall' && periodBefore(comparison, choice.period)
  return before ? { ...choice, comparison, compared: { hotels, period: before } } : choice
}

/** Names all of it, so that whoever gets the link sees the same. */
export function addressOf({ tool, hotels, periodName, comparison, compared }: Choice, texts: Texts): Texts {
  const isCustom = periodName === 'custom'
  const others = comparison === 'hotels' ? compared!.hotels : undefined
  const areOtherDays = comparison === 'custom'
  return {
    ...texts,
    type: tool.type,
    quorlID: hotels.quorlID,
    area: hotels.area,
    view: others ? 'benchmark' : hotels.quorlID ? '' : 'area',
    dateRange: periodName,
    start: isCustom ? texts.start! : '',
    end: isCustom ? texts.end! : '',
    compareMode: comparison && 'true',
    dateRangeCompare: others ? '' : comparison,
    startCompare: areOtherDays ? texts.startCompare! : '',
    endCompare: areOtherDays ? texts.endCompare! : '',
    quorlIDCompare: others?.quorlID ?? '',
    areaCompare: others?.area ?? '',
  }
}
