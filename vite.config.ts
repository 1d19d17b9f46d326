import { quasar, transformAssetUrls } from '@quasar/vite-plugin'
import vue from '@vitejs/plugin-vue'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vite'
import { offline } from './scripts/build/offline.ts'

const folder = (name: string) => fileURLToPath(new URL(name, import.meta.url))

export const aliases = { '@': folder('./app'), '@api': folder('./api') }

/** Where the server of `npm run dev` listens; everything that isn't a file of the app goes there. */
const server = process.env.API ?? 'http://127.0.0.1:8081'
const serverPaths = '^/(?!$|\\?|@|index\\.html|app/|api/[^/]+\\.ts|node_modules/|img/|manifest)'

/** What every page needs comes as one file, and so does what the sign-in page needs; the rest stays with its screen. */
const chunks = [
  {
    name: 'base',
    test: new RegExp(
      [
        '/node_modules/(@vue|vue|vue-router|@mdi)/',
        '/quasar/src/(?!components)',
        '/quasar/src/components/(btn|icon|linear-progress|spinner)/',
        '/app/(core|device|i18n|ui)/[^/?]*\\.ts$',
        'plugin-vue',
      ].join('|'),
    ),
  },
  { name: 'form', test: /quasar\/src\/components\/(field|input)\/|app\/account\/LoginLayout/ },
]

export default defineConfig({
  plugins: [vue({ template: { transformAssetUrls } }), quasar(), offline()],
  resolve: { alias: aliases },
  publicDir: 'app/public',
  build: {
    assetsDir: 'static',
    target: 'es2022',
    assetsInlineLimit: 0,
    cssCodeSplit: false,
    rolldownOptions: { output: { codeSplitting: { groups: chunks } } },
  },
  server: { proxy: { [serverPaths]: server } },
})
