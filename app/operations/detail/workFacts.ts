import { lang } from '@/i18n/lang.ts'
import { hasValue } from '@api/common.ts'
import { readDay } from '@api/time/days.ts'
import { guestPhrases } from '@api/operations/works/guestPhrases.ts'
import type { WorkDetails } from '@api/operations/works/records.ts'
import type { Reservation, UnitNotes } from '@api/operations/works/rooms.ts'
import type { BasicSettings } from '@api/operations/works/settings.ts'

/** "2 adults, 1 baby" */
export const guestsText = (guests: Reservation): string => lang.list(guestPhrases(guests, lang))

/** Who comes for the night: those who share a room have reservations of their own. */
export const arriving = ({ reservations, date }: Pick<WorkDetails, 'reservations' | 'date'>) =>
  Object.values(reservations).filter(({ arrival, departure }) => arrival === date && departure !== date)

/** Who stays over this day. */
export const staying = ({ reservations, date }: Pick<WorkDetails, 'reservations' | 'date'>) => {
  const day = readDay(date)!
  return Object.values(reservations).filter(
    ({ arrival, departure }) => readDay(arrival)! < day && readDay(departure)! > day,
  )
}

/** What the front desk has left for whoever prepares the room, as far as the hotel shows it here. */
export function notesOf({ works }: Pick<WorkDetails, 'works'>, settings: BasicSettings) {
  const known = Object.values(works).filter(({ condition }) => condition !== 'checkout')
  const said = known.findLast(({ fromUnitStatus }) => fromUnitStatus)?.fromUnitStatus
  const { custom = {}, notes = [] }: Partial<UnitNotes> = said ?? {}
  return {
    guest: hasValue(settings.hideGuestNotes) ? '' : (custom.guestNotes ?? ''),
    traces: hasValue(settings.hideTraces) ? '' : (custom.text ?? ''),
    others: notes,
  }
}
