import { defineConfig } from '@playwright/test'
import { headlessBrowser } from './browsers.ts'
import type { Options } from './test.ts'

export default defineConfig<Options>({
  testDir: '.',
  outputDir: `../test-results/browser${process.env.LATE_SEED ?? ''}`,
  fullyParallel: true,
  retries: 1,
  workers: '100%',
  // Long enough for a busy machine, and for trials in which every response is delayed.
  timeout: process.env.TRIALS ? 240_000 : 120_000,
  expect: { timeout: 30_000 },
  reporter: [['list'], ['json']],
  globalSetup: './seed.ts',
  use: {
    viewport: { width: 390, height: 780 },
    launchOptions: headlessBrowser,
    screenshot: 'only-on-failure',
  },
})
