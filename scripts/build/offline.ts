import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import { brotliCompressSync, constants } from 'node:zlib'
import type { Plugin } from 'vite'

const worthCompressing = /\.(html|js|css|svg|json|wasm|webmanifest)$/
const bestCompression = { params: { [constants.BROTLI_PARAM_QUALITY]: constants.BROTLI_MAX_QUALITY } }

function filesBelow(folder: string): string[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => join(entry.parentPath, entry.name))
}

/** Returns the code of the service worker. Its version changes with the content of any file. */
function createServiceWorker(folder: string, files: string[]): string {
  const hash = createHash('sha256')
  for (const file of files) hash.update(file).update(readFileSync(file))
  const paths = files.map(file => file.slice(folder.length).replaceAll('\\', '/'))
  const template = readFileSync(new URL('./serviceWorker.js', import.meta.url), 'utf8')
  return template.replace('__VERSION__', hash.digest('hex').slice(0, 12)).replace('__FILES__', JSON.stringify(paths))
}

/** Writes the service worker, with the list of all built files to cache, and a compressed copy of each file. */
export function offline(): Plugin {
  let folder = ''
  /**
   * The files of the previous build. They stay on the server, since a page that is still open may load more of them.
   */
  let previousFiles: [file: string, content: Buffer][] = []
  return {
    name: 'offline',
    apply: 'build',
    configResolved(config) {
      folder = resolve(config.root, config.build.outDir)
    },
    buildStart() {
      if (!existsSync(join(folder, 'sw.js'))) return
      const worker = readFileSync(join(folder, 'sw.js'), 'utf8')
      previousFiles = filesBelow(join(folder, 'static'))
        .filter(file => worker.includes(basename(file, '.br')))
        .map(file => [file, readFileSync(file)])
    },
    closeBundle() {
      const files = filesBelow(folder)
      const worker = createServiceWorker(folder, files)
      for (const file of files) {
        if (!worthCompressing.test(file)) continue
        writeFileSync(`${file}.br`, brotliCompressSync(readFileSync(file), bestCompression))
      }
      for (const [file, content] of previousFiles) {
        if (!existsSync(file)) writeFileSync(file, content)
      }
      // Write the service worker last: its existence shows that the build is complete.
      writeFileSync(join(folder, 'sw.js.br'), brotliCompressSync(worker, bestCompression))
      writeFileSync(join(folder, 'sw.js'), worker)
    },
  }
}
