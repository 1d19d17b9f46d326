import { lcfirst } from '@/core/text.ts'
import { dateToDay } from '@/core/time/dates.ts'
import { toDate } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { Day } from '@api/time/days.ts'
import type { AnalysableQuorl, AnalyticsArea } from '@api/analytics/statistics.ts'

/** One hotel, or several that are analysed together. */
export interface HotelGroup {
  key: string
  /**
   * URL parameters that select the group. A hotel has a `quorlID`, a cluster has an `area`, and the group of all hotels
   * has neither.
   */
  quorlID: string
  area: string
  name: string
  /** The name, followed by the number of rooms or hotels. */
  label: string
  quorlIDs: Id[]
  /** The day on which the group's oldest hotel was created. */
  begin: Day
}

/**
 * Returns all groups to choose from: first all hotels, then the clusters, then each single hotel. If there is only one
 * hotel, returns just that.
 */
export function hotelGroups(
  hotels: AnalysableQuorl[],
  areas: AnalyticsArea[],
  rooms: Record<string, number> = {},
): HotelGroup[] {
  const single = hotels.map(({ ID, name, createTime }): HotelGroup => {
    const size = rooms[ID] ? ` (${lang.t('%roomCount rooms', 'statistics', { '%roomCount': rooms[ID] })})` : ''
    const begin = dateToDay(toDate(createTime) ?? new Date())
    return { key: String(ID), quorlID: String(ID), area: '', name, label: name + size, quorlIDs: [ID], begin }
  })
  if (hotels.length < 2) return single

  const createGroup = (area: string, name: string, members: HotelGroup[]): HotelGroup => {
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
  const all = createGroup('', lang.t('All properties', 'statistic'), single)
  const usedNames = new Set([all, ...single].map(({ name }) => name))
  /**
   * Returns the name, with a number if another group already has it: neither users nor tables could tell the two groups
   * apart.
   */
  function uniqueName(name: string, count = 1): string {
    const numberedName = count > 1 ? `${name} (${count})` : name
    if (usedNames.has(numberedName)) return uniqueName(name, count + 1)
    usedNames.add(numberedName)
    return numberedName
  }
  const clusters = areas.flatMap(({ ID, name, quorls }) => {
    const memberIDs = new Set(quorls.map(quorl => String(quorl.ID)))
    const members = single.filter(({ quorlID }) => memberIDs.has(quorlID))
    return members.length ? createGroup(String(ID), uniqueName(name), members) : []
  })
  return [all, ...clusters, ...single]
}

/** Whether this is a group of hotels, not a single one. */
export const isCluster = ({ quorlID }: HotelGroup) => !quorlID

/** Returns the group's name for use within a sentence. */
export const hotelNameInSentence = ({ key, name }: HotelGroup) => (key === 'area' ? lcfirst(name) : name)
