import type { LookUp } from '../../texts/catalog.ts'
import type { Reservation } from './rooms.ts'

/** Returns texts such as "2 adults" and "1 baby". Empty if the hotel doesn't count its guests. */
export function guestPhrases(
  { adults, children, babies }: Pick<Reservation, 'adults' | 'children' | 'babies'>,
  { tn }: Pick<LookUp, 'tn'>,
): string[] {
  const phrases: string[] = []
  if (adults) phrases.push(tn('1 adult', '%count adults', adults, 'housekeeping', { '%count': adults }))
  if (children) phrases.push(tn('1 child', '%count children', children, 'housekeeping', { '%count': children }))
  if (babies) phrases.push(tn('1 baby', '%count babies', babies, 'housekeeping', { '%count': babies }))
  return phrases
}
