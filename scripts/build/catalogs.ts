import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import type { Plugin } from 'vite'
import { filledCatalog, hasTexts } from '../../api/texts/filledCatalog.ts'
import { catalogIDs, catalogPath, readCatalog } from '../../app/i18n/catalogFiles.ts'

const name = 'virtual:catalogs'

/**
 * Provides the URLs of all catalogs that have texts. Missing texts are filled in here, so that a phone loads a single
 * small file for its language.
 */
export function catalogs(): Plugin {
  let folder = ''
  let isServed = false
  const contentOf = (id: string) => JSON.stringify(filledCatalog(id, readCatalog))
  return {
    name: 'catalogs',
    configResolved({ command, build }) {
      folder = build.assetsDir
      isServed = command === 'serve'
    },
    resolveId: id => (id === name ? `\0${name}` : undefined),
    load(id) {
      if (id !== `\0${name}`) return undefined
      const versions: Record<string, string> = {}
      for (const catalogID of catalogIDs) {
        if (!hasTexts(readFileSync(catalogPath(catalogID), 'utf8'))) continue
        const source = isServed ? '' : contentOf(catalogID)
        const version = createHash('sha256').update(source).digest('base64url').slice(0, 8)
        versions[catalogID] = version
        if (!isServed) this.emitFile({ type: 'asset', fileName: `${folder}/${catalogID}-${version}.json`, source })
      }
      return [
        `export const folder = ${JSON.stringify(`/${folder}/`)}`,
        `export const versions = ${JSON.stringify(versions)}`,
      ].join('\n')
    },
    /** During development, each catalog is generated when it is requested. */
    configureServer({ middlewares }) {
      middlewares.use((request, response, next) => {
        // Such as "/static/de_DE.utf8.stavora-1a2b3c4d.json".
        const [, id] = /^\/\w+\/([\w.]+)-[\w-]{8}\.json$/.exec(request.url ?? '') ?? []
        if (id && catalogIDs.includes(id)) response.setHeader('content-type', 'application/json').end(contentOf(id))
        else next()
      })
    },
  }
}
