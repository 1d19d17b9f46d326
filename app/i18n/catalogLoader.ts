import { pluralRule } from '@api/texts/plural.ts'
import type { FilledCatalog } from '@api/texts/filledCatalog.ts'
import { folder, versions } from 'virtual:catalogs'
import { liveCatalog } from './catalog.ts'

let requestedID = ''

export const catalogLoader = {
  /** IDs of the catalogs that have texts. The language of a user or a hotel may not be among them. */
  ids: Object.keys(versions),

  addressOf: (id: string) => `${folder}${id}-${versions[id]}.json`,

  /**
   * Loads a catalog of texts and activates it. Returns false, without activating it, if loading fails or if another
   * catalog has been requested since.
   */
  async set(id: string): Promise<boolean> {
    requestedID = id
    try {
      const response = await fetch(catalogLoader.addressOf(id))
      if (!response.ok) return false
      const catalog = (await response.json()) as FilledCatalog
      if (requestedID !== id) return false
      liveCatalog.value = { ...catalog, pluralCat: pluralRule(id) }
      return true
    } catch {
      return false
    }
  },
}
