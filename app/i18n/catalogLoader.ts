import { pluralRule } from '@api/texts/plural.ts'
import type { FilledCatalog } from '@api/texts/filledCatalog.ts'
import { folder, versions } from 'virtual:catalogs'
import { liveCatalog } from './catalog.ts'

let wanted = ''

export const catalogLoader = {
  /** Those that have texts. Ids that come from the server may name others. */
  ids: Object.keys(versions),

  addressOf: (id: string) => `${folder}${id}-${versions[id]}.json`,

  /**
   * Puts a catalog in force, and tells whether it is. One that arrives after another was asked for is dropped;
   * one that can't be read leaves the former in its place.
   */
  async set(id: string): Promise<boolean> {
    wanted = id
    try {
      const response = await fetch(catalogLoader.addressOf(id))
      if (!response.ok) return false
      const catalog = (await response.json()) as FilledCatalog
      if (wanted !== id) return false
      liveCatalog.value = { ...catalog, pluralCat: pluralRule(id) }
      return true
    } catch {
      return false
    }
  },
}
