import type { CatalogFile } from '../../api/texts/catalog.ts'
import { filledCatalog } from '../../api/texts/filledCatalog.ts'
import { readCatalog } from './catalogFiles.ts'
import { englishText, catalogText, type CatalogEntry } from './requiredEntries.ts'
import { translationError } from './translationError.ts'

export interface CatalogError {
  entry: CatalogEntry
  fault: string
}

const isEnglish = (id: string) => id.startsWith('en_')

/**
 * Whether a key is an identifier, such as "doneTaskState", instead of an English text. Then it needs an English text,
 * too.
 */
const isCode = (key: string) => /^\S*([a-z][A-Z]|_)\S*-\|-$/.test(key)

/** Whether there is anything to translate besides placeholders and punctuation. */
const hasWords = (text: string) => /\p{L}/u.test(text.replace(/%\w+|@\{\}@/g, ''))

/** Whether a text addresses the user formally in an informal catalog. */
const isFormal = (id: string, text: string) => id.endsWith('_du') && /\b(Sie|Ihnen|Ihr(e[mnrs]?)?)\b/.test(text)

/** Returns the missing and the incorrect translations of a catalog. */
export function findCatalogErrors(catalog: CatalogFile, entries: CatalogEntry[]): CatalogError[] {
  const { id, base, unchanged = [] } = catalog
  const baseCatalog = base ? filledCatalog(base, readCatalog) : undefined

  function faultIn(entry: CatalogEntry): string | undefined {
    const text = catalogText(catalog, entry)
    const isLeft = unchanged.includes(entry.key)
    if (text !== undefined) {
      const source = englishText(entry)
      const isSame = !isEnglish(id) && [text].flat().join() === source.join()
      return (
        translationError(id, source, text) ??
        (isSame && !isLeft && hasWords(source.join()) ? 'is still English' : undefined)
      )
    }
    if (baseCatalog) {
      const inherited = [catalogText(baseCatalog, entry) ?? ''].flat()
      return !isLeft && inherited.some(one => isFormal(id, one)) ? 'is still formal' : undefined
    }
    return isEnglish(id) && !isCode(entry.key) ? undefined : 'is missing'
  }

  return entries.flatMap(entry => {
    const fault = faultIn(entry)
    return fault ? { entry, fault } : []
  })
}
