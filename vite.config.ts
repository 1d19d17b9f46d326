import { quasar, transformAssetUrls } from '@quasar/vite-plugin'
import vue from '@vitejs/plugin-vue'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vite'
import { buttonWords } from './scripts/build/buttonWords.ts'
import { catalogs } from './scripts/build/catalogs.ts'
import { growingSizes } from './scripts/build/growingSizes.ts'
import { offline } from './scripts/build/offline.ts'
import { usedStyles } from './scripts/build/usedStyles.ts'

const pathTo = (name: string) => fileURLToPath(new URL(name, import.meta.url))

export const aliases = { '@': pathTo('./app'), '@api': pathTo('./api') }

/** The server during `npm run dev`. Everything that isn't a file of the app is requested there. */
const server = process.env.API ?? 'http://127.0.0.1:8081'
const serverPaths = '^/(?!$|\\?|@|index\\.html|app/|api/.+\\.ts|node_modules/|img/|manifest)'

/**
 * Each line is bundled into one file, with all that these pages import and the lines above don't. The pages themselves
 * stay out: main.ts waits for other files, which in turn need the first bundle.
 */
const bundledPages = {
  base: ['main.ts'],
  login: ['account/LoginCtrl.vue'],
  home: ['ui/layout/TopBar.vue', 'ui/layout/SideMenu.vue', 'entries/home/HomeCtrl.vue'],
}

interface Modules {
  getModuleInfo(id: string): { importedIds: string[] } | null
}

/** Returns the name of the bundle that each module belongs to. */
function chunks(modules: Modules) {
  const names = new Map<string, string>()
  for (const [name, screens] of Object.entries(bundledPages)) {
    const found = new Set(screens.map(screen => pathTo(`./app/${screen}`)))
    for (const id of found) {
      const module = modules.getModuleInfo(id)
      // Otherwise the build would go on, but the app would start more slowly.
      if (!module) throw new Error(`vite.config.ts names ${id}, which the app doesn't have.`)
      module.importedIds.forEach(imported => found.add(imported))
    }
    for (const id of [...found].slice(screens.length)) if (!names.has(id)) names.set(id, name)
  }
  return names
}
let names: Map<string, string> | undefined

const groups = Object.keys(bundledPages).map(name => ({
  debugName: name,
  name: (id: string, modules: Modules) => ((names ??= chunks(modules)).get(id) === name ? name : null),
}))
const charts = /\/app\/(ui|analytics)\/charts\//
const isNotChart = (id: string) => !charts.test(id)
/**
 * Code that many pages have in common. As hundreds of small files, each request would cost a phone more than its
 * content. Charts are bundled separately, since the pages that are opened first don't need them.
 */
const shared = [
  { name: 'common', minShareCount: 6, test: isNotChart },
  { name: 'shared', minShareCount: 4, test: isNotChart },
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
    // Don't preload the imports of lazy files: if one preload fails, that file can't be loaded until the page is
    // reloaded.
    modulePreload: { resolveDependencies: (_file, files, { hostType }) => (hostType === 'html' ? files : []) },
    rolldownOptions: { output: { codeSplitting: { groups: [...groups, ...shared] } } },
  },
  server: { proxy: { [serverPaths]: server } },
})
