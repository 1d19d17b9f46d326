import { quasar, transformAssetUrls } from '@quasar/vite-plugin'
import vue from '@vitejs/plugin-vue'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vite'
import { buttonWords } from './scripts/build/buttonWords.ts'
import { catalogs } from './scripts/build/catalogs.ts'
import { growingSizes } from './scripts/build/growingSizes.ts'
import { offline } from './scripts/build/offline.ts'
import { usedStyles } from './scripts/build/usedStyles.ts'

const folder = (name: string) => fileURLToPath(new URL(name, import.meta.url))

export const aliases = { '@': folder('./app'), '@api': folder('./api') }

/** Where the server of `npm run dev` listens; everything that isn't a file of the app goes there. */
const server = process.env.API ?? 'http://127.0.0.1:8081'
const serverPaths = '^/(?!$|\\?|@|index\\.html|app/|api/.+\\.ts|node_modules/|img/|manifest)'

/**
 * What these screens import comes as one file for each line, less what the lines above have. The screens themselves stay
 * apart: main.ts waits for other files, which in turn need the first one.
 */
const together = {
  base: ['main.ts'],
  login: ['account/LoginCtrl.vue'],
  home: ['ui/frame/TopBar.vue', 'ui/frame/SideMenu.vue', 'entries/home/HomeCtrl.vue'],
}

interface Modules {
  getModuleInfo(id: string): { importedIds: string[] } | null
}

/** The name of the file that each module goes to. */
function chunks(modules: Modules) {
  const names = new Map<string, string>()
  for (const [name, screens] of Object.entries(together)) {
    const found = new Set(screens.map(screen => folder(`./app/${screen}`)))
    for (const id of found) {
      const module = modules.getModuleInfo(id)
      // Without it the build would go on, and the start get slower.
      if (!module) throw new Error(`vite.config.ts names ${id}, which the app doesn't have.`)
      module.importedIds.forEach(imported => found.add(imported))
    }
    for (const id of [...found].slice(screens.length)) if (!names.has(id)) names.set(id, name)
  }
  return names
}
let names: Map<string, string> | undefined

const groups = Object.keys(together).map(name => ({
  debugName: name,
  name: (id: string, modules: Modules) => ((names ??= chunks(modules)).get(id) === name ? name : null),
}))
const charts = /\/app\/(ui|analytics)\/charts\//
const others = (id: string) => !charts.test(id)
/**
 * What many screens have in common: in hundreds of small files, each costs a phone more than what is in it. Charts are
 * in many, too, but not in those with which a day begins.
 */
const shared = [
  { name: 'common', minShareCount: 6, test: others },
  { name: 'shared', minShareCount: 4, test: others },
  { name: 'charts', minShareCount: 2, test: charts },
]

export default defineConfig({
  plugins: [vue({ template: { transformAssetUrls } }), quasar(), buttonWords, catalogs(), offline()],
  css: { postcss: { plugins: [usedStyles, growingSizes] } },
  resolve: { alias: aliases },
  publicDir: 'app/public',
  build: {
    assetsDir: 'static',
    target: 'es2022',
    assetsInlineLimit: 0,
    cssCodeSplit: false,
    // Files that are fetched ahead of the one that needs them are lost for the life of a page when one does not arrive.
    modulePreload: { resolveDependencies: (_file, files, { hostType }) => (hostType === 'html' ? files : []) },
    rolldownOptions: { output: { codeSplitting: { groups: [...groups, ...shared] } } },
  },
  server: { proxy: { [serverPaths]: server } },
})
