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
    const translation = catalogText(catalog, entry)
    // Some texts are the same in both languages, such as "Team".
    const isApproved = unchanged.includes(entry.key)
    if (translation !== undefined) {
      const source = englishText(entry)
      const error = translationError(id, source, translation)
      if (error) return error
      const isSame = !isEnglish(id) && [translation].flat().join() === source.join()
      return isSame && !isApproved && hasWords(source.join()) ? 'is still English' : undefined
    }
    if (baseCatalog) {
      // A missing text comes from the catalog that this one is a variant of.
      const inheritedForms = [catalogText(baseCatalog, entry) ?? ''].flat()
      const isStillFormal = inheritedForms.some(form => isFormal(id, form))
      return isStillFormal && !isApproved ? 'is still formal' : undefined
    }
    // An English text is its own key, unless the key is an identifier.
    const isKeyEnough = isEnglish(id) && !isCode(entry.key)
    return isKeyEnough ? undefined : 'is missing'
  }

  const errors: CatalogError[] = []
  for (const entry of entries) {
    const fault = faultIn(entry)
    if (fault) errors.push({ entry, fault })
  }
  return errors
}
