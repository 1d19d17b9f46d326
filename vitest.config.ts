import vue from '@vitejs/plugin-vue'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'
import { catalogs } from './scripts/build/catalogs.ts'
import { aliases } from './vite.config.ts'

export default defineConfig({
  plugins: [vue(), catalogs()],
  // Without a build, this library resolves to its version for servers.
  resolve: { alias: { ...aliases, quasar: 'quasar/dist/quasar.client.js' } },
  test: {
    // All tests begin at the same date and time, in the same time zone.
    execArgv: ['--import', new URL('e2e/clock.ts', import.meta.url).href],
    setupFiles: ['scripts/setupTests.ts'],
    // Hashing passwords is slow by intention, and everything is slow on a busy machine.
    testTimeout: 120_000,
    projects: [
      { extends: true, test: { name: 'app', include: ['app/**/*.test.ts'], environment: 'happy-dom' } },
      { extends: true, test: { name: 'server', include: ['{api,docs,server}/**/*.test.ts'], environment: 'node' } },
    ],
    root: fileURLToPath(new URL('.', import.meta.url)),
  },
})
