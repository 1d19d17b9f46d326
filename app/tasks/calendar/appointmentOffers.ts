import { getTypeName } from '@/core/house/entryTypes.ts'
import { membership } from '@/core/people/membership.ts'
import { getDateText } from '@/core/time/dateTexts.ts'
import type { CreateOffer } from '@/ui/create/createOffers.ts'
import { calendars } from './calendars.ts'

/** A new appointment, where somebody may write one; it begins on a chosen day. */
export function appointmentOffers(date?: Date): CreateOffer[] {
  const quorlIDs = membership.getSortedQuorls().flatMap(({ ID }) => (calendars.getWritable(ID).length ? [ID] : []))
  if (!quorlIDs.length) return []
  const query = date ? `?date=${getDateText(date, '', true)}` : ''
  return [
    {
      text: getTypeName('CALENDAR'),
      icon: 'calendar',
      quorlIDs,
      url: quorlID => `/calendar/createApp/${quorlID}${query}`,
    },
  ]
}
