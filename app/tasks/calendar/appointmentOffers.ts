import { getTypeName } from '@/core/org/entryTypes.ts'
import { membership } from '@/core/people/membership.ts'
import { fixedDateText } from '@/core/time/dateTexts.ts'
import type { CreateOffer } from '@/ui/create/createOffers.ts'
import { calendars } from './calendars.ts'

/** Returns the menu item for a new appointment on this date, if the user may write in any calendar. */
export function appointmentOffers(date?: Date): CreateOffer[] {
  const writableQuorls = membership.getSortedQuorls().filter(({ ID }) => calendars.getWritable(ID).length)
  if (!writableQuorls.length) return []
  const query = date ? `?date=${fixedDateText(date)}` : ''
  return [
    {
      text: getTypeName('CALENDAR'),
      icon: 'calendar',
      quorlIDs: writableQuorls.map(({ ID }) => ID),
      url: quorlID => `/calendar/createApp/${quorlID}${query}`,
    },
  ]
}
