import { lang } from '@/i18n/lang.ts'
import { parseDay } from '@api/time/days.ts'
import { guestPhrases } from '@api/operations/works/guestPhrases.ts'
import type { WorkDetails } from '@api/operations/works/records.ts'
import type { Reservation, UnitNotes } from '@api/operations/works/rooms.ts'

/** Returns a text such as "2 adults, 1 baby". */
export const guestsText = (guests: Reservation): string => lang.list(guestPhrases(guests, lang))

/**
 * Returns the reservations of guests who arrive on this day and stay at least one night. Guests who share a room may
 * have one each.
 */
export const arrivingGuests = ({ reservations, date }: Pick<WorkDetails, 'reservations' | 'date'>) =>
  Object.values(reservations).filter(({ arrival, departure }) => arrival === date && departure !== date)

/** Returns the reservations of guests who stay: those that began before this day and end after it. */
export const stayingGuests = ({ reservations, date }: Pick<WorkDetails, 'reservations' | 'date'>) => {
  const day = parseDay(date)!
  return Object.values(reservations).filter(
    ({ arrival, departure }) => parseDay(arrival)! < day && parseDay(departure)! > day,
  )
}

/** Returns the notes of the front desk about guests who arrive or stay. */
export function notesOf({ works }: Pick<WorkDetails, 'works'>) {
  // Leave out the notes about guests who depart.
  const entries = Object.values(works).filter(({ condition }) => condition !== 'checkout')
  const unitNotes = entries.findLast(({ fromUnitStatus }) => fromUnitStatus)?.fromUnitStatus
  const { custom = {}, notes = [] }: Partial<UnitNotes> = unitNotes ?? {}
  return {
    guest: custom.guestNotes ?? '',
    traces: custom.text ?? '',
    others: notes,
  }
}
