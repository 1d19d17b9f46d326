import type { CatalogFile } from '@api/catalog.ts'
import { pluralRule } from '@api/plural.ts'
import { liveCatalog } from './catalog.ts'

const files = import.meta.glob<string>('./catalogs/*.json', { query: '?url', import: 'default', eager: true })
const addresses = new Map(
  Object.entries(files).map(([path, url]) => [path.slice('./catalogs/'.length, -'.json'.length), url]),
)

let wanted = ''

export const catalogLoader = {
  /** Ids come from the server and name a file: only those of the build count. */
  knows: (id: string) => addresses.has(id),

  /**
   * Puts a catalog in force, and tells whether it is. One that arrives after another was asked for is dropped;
   * one that can't be read leaves the former in its place.
   */
  async set(id: string): Promise<boolean> {
    wanted = id
    const address = addresses.get(id)
    if (!address) return false
    try {
      const response = await fetch(address)
      if (!response.ok) return false
      const catalog = (await response.json()) as CatalogFile
      if (wanted !== id) return false
      liveCatalog.value = { ...catalog, pluralCat: pluralRule(id) }
      return true
    } catch {
      return false
    }
  },
}
