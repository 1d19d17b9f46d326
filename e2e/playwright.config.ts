import { defineConfig } from '@playwright/test'
import { leanBrowser } from './browsers.ts'
import type { Options } from './test.ts'

export default defineConfig<Options>({
  testDir: '.',
  outputDir: `../test-results/browser${process.env.LATE_SEED ?? ''}`,
  fullyParallel: true,
  retries: 1,
  workers: '100%',
  // Long enough for a machine that is busy with something else, too, and for one to which all answers come late.
  timeout: process.env.TRIALS ? 240_000 : 120_000,
  expect: { timeout: 30_000 },
  reporter: [['list'], ['json']],
  globalSetup: './seed.ts',
  use: {
    viewport: { width: 390, height: 780 },
    launchOptions: leanBrowser,
    screenshot: 'only-on-failure',
  },
})
