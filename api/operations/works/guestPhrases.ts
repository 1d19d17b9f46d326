import type { LookUp } from '../../texts/catalog.ts'
import type { Reservation } from './rooms.ts'

/** Returns texts such as "2 adults" and "1 baby". Empty if the hotel doesn't count its guests. */
export const guestPhrases = (
  { adults, children, babies }: Pick<Reservation, 'adults' | 'children' | 'babies'>,
  { tn }: Pick<LookUp, 'tn'>,
): string[] => [
  ...(adults ? [tn('1 adult', '%count adults', adults, 'housekeeping', { '%count': adults })] : []),
  ...(children ? [tn('1 child', '%count children', children, 'housekeeping', { '%count': children })] : []),
  ...(babies ? [tn('1 baby', '%count babies', babies, 'housekeeping', { '%count': babies })] : []),
]
