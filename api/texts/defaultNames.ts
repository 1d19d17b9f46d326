import type { LookUp } from './catalog.ts'

/**
 * Names that every new hotel has in its settings: those of the tool for lost property, and reasons for putting repairs
 * on hold.
 */
export const defaultNames = [
  'Lost and found',
  'Lost item',
  'Kept at',
  'Given to',
  'Waiting for spare parts',
  'Guest in the room',
  'Outside company comes',
]

/**
 * Translates the default names in a stored value, where they are in English. Names that the hotel has changed stay as
 * they are.
 */
export const translateDefaultNames = <Stored>({ t }: LookUp, stored: Stored): Stored =>
  JSON.parse(JSON.stringify(stored), (_, value) => (defaultNames.includes(value) ? t(value, 'lists') : value))
