import { createHash } from 'node:crypto'
import type { CatalogEntry } from '../../app/i18n/requiredEntries.ts'

/**
 * Returns the number of a text, which is a hash. So adding texts doesn't change the numbers of others, and a lost line
 * doesn't shift the translations after it.
 */
function numberOf({ key, section }: CatalogEntry): string {
  const hash = createHash('sha256').update(`${section ?? ''} ${key}`)
  const number = hash.digest().readUIntBE(0, 6) % 1e9
  return String(number).padStart(9, '0')
}

/** Returns the texts by their numbers, which identify them in lists for translators. */
export function entriesByNumber(entries: CatalogEntry[]): Map<string, CatalogEntry> {
  const byNumber = new Map(entries.map(entry => [numberOf(entry), entry]))
  if (byNumber.size < entries.length) throw new Error('Two texts have the same number: reword one of them')
  return byNumber
}
