import { lcfirst } from '@/core/text.ts'
import { localDay } from '@/core/time/dates.ts'
import { toDate } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { Day } from '@api/time/days.ts'
import type { AnalysableQuorl, AnalyticsArea } from '@api/analytics/statistics.ts'

/** One hotel, or several that are seen together. */
export interface HotelGroup {
  key: string
  /** In an address: a hotel by its number, a cluster by its own, and all of them by neither. */
  quorlID: string
  area: string
  name: string
  /** Tells its size, too. */
  label: string
  quorlIDs: Id[]
  /** When the oldest of them began. */
  begin: Day
}

/** All, then the clusters, then each hotel. Who may see one has nothing else to choose. */
export function hotelGroups(
  hotels: AnalysableQuorl[],
  areas: AnalyticsArea[],
  rooms: Record<string, number> = {},
): HotelGroup[] {
  const single = hotels.map(({ ID, name, createTime }): HotelGroup => {
    const size = rooms[ID] ? ` (${lang.t('%roomCount rooms', 'statistics', { '%roomCount': rooms[ID] })})` : ''
    const begin = localDay(toDate(createTime) ?? new Date())
    return { key: String(ID), quorlID: String(ID), area: '', name, label: name + size, quorlIDs: [ID], begin }
  })
  if (hotels.length < 2) return single

  const together = (area: string, name: string, members: HotelGroup[]): HotelGroup => {
    const count = { '%hotelCount': members.length }
    const size = lang.tn('%hotelCount property', '%hotelCount properties', members.length, 'statistics', count)
    return {
      key: `area${area}`,
      quorlID: '',
      area,
      name,
      label: `${name} (${size})`,
      quorlIDs: members.flatMap(({ quorlIDs }) => quorlIDs),
      begin: Math.min(...members.map(({ begin }) => begin)),
    }
  }
  const all = together('', lang.t('All properties', 'statistic'), single)
  const taken = new Set([all, ...single].map(({ name }) => name))
  /** Nobody could tell two of the same name apart, in a table neither. */
  function ownName(name: string, count = 1): string {
    const own = count > 1 ? `${name} (${count})` : name
    if (taken.has(own)) return ownName(name, count + 1)
    taken.add(own)
    return own
  }
  const clusters = areas.flatMap(({ ID, name, quorls }) => {
    const named = new Set(quorls.map(quorl => String(quorl.ID)))
    const members = single.filter(({ quorlID }) => named.has(quorlID))
    return members.length ? together(String(ID), ownName(name), members) : []
  })
  return [all, ...clusters, ...single]
}

/** Whether figures of several hotels are seen together. */
export const isCluster = ({ quorlID }: HotelGroup) => !quorlID

/** As it stands in a sentence. */
export const hotelWords = ({ key, name }: HotelGroup) => (key === 'area' ? lcfirst(name) : name)
