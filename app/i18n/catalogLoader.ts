import { pluralRule } from '@api/texts/plural.ts'
import type { FilledCatalog } from '@api/texts/filledCatalog.ts'
import { folder, versions } from 'virtual:catalogs'
import { liveCatalog } from './catalog.ts'

let requestedID = ''

export const catalogLoader = {
  /** IDs of the catalogs that have texts. The server may send others. */
  ids: Object.keys(versions),

  addressOf: (id: string) => `${folder}${id}-${versions[id]}.json`,

  /**
   * Loads a catalog and activates it. Returns false if that fails, which leaves the previous one active, or if another
   * one has been requested since.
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
