import type { CatalogFile } from '../../api/texts/catalog.ts'
import { filledCatalog } from '../../api/texts/filledCatalog.ts'
import { readCatalog } from './catalogFiles.ts'
import { englishOf, textIn, type Entry } from './neededEntries.ts'
import { faultOf } from './faults.ts'

export interface Gap {
  entry: Entry
  fault: string
}

const isEnglish = (id: string) => id.startsWith('en_')

/** The code's own words, such as "doneTaskState", need a text in English, too. */
const isCode = (key: string) => /^\S*([a-z][A-Z]|_)\S*-\|-$/.test(key)

/** Whether there is anything to translate besides placeholders and signs. */
const hasWords = (text: string) => /\p{L}/u.test(text.replace(/%\w+|@\{\}@/g, ''))

/** Where a catalog that speaks to friends would still speak to strangers. */
const isFormal = (id: string, text: string) => id.endsWith('_du') && /\b(Sie|Ihnen|Ihr(e[mnrs]?)?)\b/.test(text)

/** What a catalog lacks of these entries, and what is wrong with those it has. */
export function gapsIn(catalog: CatalogFile, entries: Entry[]): Gap[] {
  const { id, base, unchanged = [] } = catalog
  const below = base ? filledCatalog(base, readCatalog) : undefined

  function faultAt(entry: Entry): string | undefined {
    const text = textIn(catalog, entry)
    const isLeft = unchanged.includes(entry.key)
    if (text !== undefined) {
      const source = englishOf(entry)
      const isSame = !isEnglish(id) && [text].flat().join() === source.join()
      return (
        faultOf(id, source, text) ?? (isSame && !isLeft && hasWords(source.join()) ? 'is still English' : undefined)
      )
    }
    if (below) {
      const inherited = [textIn(below, entry) ?? ''].flat()
      return !isLeft && inherited.some(one => isFormal(id, one)) ? 'is still formal' : undefined
    }
    return isEnglish(id) && !isCode(entry.key) ? undefined : 'is missing'
  }

  return entries.flatMap(entry => {
    const fault = faultAt(entry)
    return fault ? { entry, fault } : []
  })
}
