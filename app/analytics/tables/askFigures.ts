import { ajax } from '@/core/requests/ajax.ts'
import type { Id } from '@api/common.ts'
import type { Span } from '@api/figures/figureTable.ts'
import type { Figures, StatisticsAnswer, StatisticsQuery } from '@api/figures/statistics.ts'
import { askedDays } from '../askedDays.ts'
import type { TableSettings } from './tableSettings.ts'

/** What the hotel answered, for a table to be made of. */
export interface Asked {
  now: Span
  before?: Span
}

/** The figures of each hotel; of two clusters, of each as a whole; or of each person of a single hotel. */
export async function askFigures(types: string[], settings: TableSettings, byPerson: boolean): Promise<Asked> {
  const { startDate, endDate, startDateCompare, endDateCompare, area, areaCompare } = settings
  const hotels = area?.quorlIDs ?? settings.quorlIds

  async function ask(quorls: Id[], from: string, to: string, groupQuorls = true) {
    const { days, ...dates } = askedDays(from, to)
    const query: StatisticsQuery = { quorls, types, period: 'day', sumTypes: true, groupQuorls, ...dates }
    const { result } = await ajax('qvStatistic/getStatistics').post<StatisticsAnswer>(query, false)
    return { days, result }
  }
  async function askForRows(from: string, to: string): Promise<Span> {
    const [hotel = ''] = hotels
    const { days, result } = await ask(byPerson ? [hotel, hotel] : hotels, from, to)
    const rows = byPerson ? (result as Record<string, Record<string, Figures>>)[hotel] : result
    return { days, figures: (rows ?? {}) as Span['figures'] }
  }

  if (area && areaCompare) {
    const areas = [area, areaCompare]
    const answers = await Promise.all(areas.map(({ quorlIDs }) => ask(quorlIDs, startDate, endDate, false)))
    const rows = answers.map(({ result }, at) => [areas[at]!.name, result as Figures])
    return { now: { days: answers[0]!.days, figures: Object.fromEntries(rows) } }
  }
  const [now, before] = await Promise.all([
    askForRows(startDate, endDate),
    startDateCompare && endDateCompare ? askForRows(startDateCompare, endDateCompare) : undefined,
  ])
  return { now, before }
}
