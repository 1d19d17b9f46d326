import { createHash } from 'node:crypto'
import type { Entry } from '../../app/i18n/neededEntries.ts'

/** Made from the text itself: it stays the same whatever else is added, and nobody who loses a line hits the next one. */
const numberOf = ({ key, section }: Entry) =>
  String(
    createHash('sha256')
      .update(`${section ?? ''} ${key}`)
      .digest()
      .readUIntBE(0, 6) % 1e9,
  ).padStart(9, '0')

/** By these numbers, lists and translations name the texts. */
export function numbered(entries: Entry[]): Map<string, Entry> {
  const byNumber = new Map(entries.map(entry => [numberOf(entry), entry]))
  if (byNumber.size < entries.length) throw new Error('Two texts have the same number: reword one of them')
  return byNumber
}
