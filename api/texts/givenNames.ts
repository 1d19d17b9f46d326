import type { LookUp } from './catalog.ts'

/** What the app calls the tool for lost things, and why repairs wait: every hotel gets them. */
export const givenNames = [
  'Lost and found',
  'Lost item',
  'Kept at',
  'Given to',
  'Waiting for spare parts',
  'Guest in the room',
  'Outside company comes',
]

/** Hotels keep these names in English, and everybody reads them in her own words. What a hotel calls otherwise stays. */
export const inWordsOf = <Stored>({ t }: LookUp, stored: Stored): Stored =>
  JSON.parse(JSON.stringify(stored), (_, value) => (givenNames.includes(value) ? t(value, 'lists') : value))
