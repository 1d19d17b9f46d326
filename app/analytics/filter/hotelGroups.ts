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
  roomCounts: Record<string, number> = {},
): HotelGroup[] {
  const singleHotels = hotels.map(hotel => groupOfHotel(hotel, roomCounts[hotel.ID]))
  if (hotels.length < 2) return singleHotels

  const allHotels = groupOfSeveral('', lang.t('All properties', 'statistic'), singleHotels)
  const clusters: HotelGroup[] = []
  for (const { ID, name, quorls } of areas) {
    const memberIDs = new Set(quorls.map(quorl => String(quorl.ID)))
    const members = singleHotels.filter(({ quorlID }) => memberIDs.has(quorlID))
    if (!members.length) continue
    const otherNames = [allHotels, ...clusters, ...singleHotels].map(group => group.name)
    clusters.push(groupOfSeveral(String(ID), distinctName(name, otherNames), members))
  }
  return [allHotels, ...clusters, ...singleHotels]
}

function groupOfHotel({ ID, name, createTime }: AnalysableQuorl, roomCount: number | undefined): HotelGroup {
  const size = roomCount ? ` (${lang.t('%roomCount rooms', 'statistics', { '%roomCount': roomCount })})` : ''
  const begin = dateToDay(toDate(createTime) ?? new Date())
  return { key: String(ID), quorlID: String(ID), area: '', name, label: name + size, quorlIDs: [ID], begin }
}

/** Creates the group of a cluster or, without an `area`, of all hotels. */
function groupOfSeveral(area: string, name: string, members: HotelGroup[]): HotelGroup {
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

/**
 * Returns the name, with a number if another group already has it: neither users nor tables could tell the two groups
 * apart.
 */
function distinctName(name: string, otherNames: string[]): string {
  let result = name
  for (let count = 2; otherNames.includes(result); count++) result = `${name} (${count})`
  return result
}

/** Whether this is a group of hotels, not a single one. */
export const isCluster = ({ quorlID }: HotelGroup) => !quorlID

/** Returns the URL parameter `view` for these hotels. It is "area" for several ones. */
export const viewParamOf = ({ quorlID }: HotelGroup) => (quorlID ? '' : 'area')

/** Returns the group's name for use within a sentence. */
export const hotelNameInSentence = ({ key, name }: HotelGroup) => (key === 'area' ? lcfirst(name) : name)
