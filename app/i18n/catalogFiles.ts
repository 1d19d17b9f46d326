import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { CatalogFile } from '../../api/texts/catalog.ts'

const catalogFolder = join(import.meta.dirname, 'catalogs')

export const catalogIDs = readdirSync(catalogFolder).map(name => name.slice(0, -'.json'.length))
export const catalogPath = (id: string) => join(catalogFolder, `${id}.json`)
export const readCatalog = (id: string) => JSON.parse(readFileSync(catalogPath(id), 'utf8')) as CatalogFile
