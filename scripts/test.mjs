// Everything that must hold: types, lint, unit tests, and what people do in a real browser. With names, such as
// `npm test polls`, only the tests in files that are called so.
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { browser, build, headlessShell, install, root, run } from './prepare.mjs'

const results = join(root, 'test-results')
const unitReport = join(results, 'unit.json')
const browserReport = join(results, 'browser.json')
const read = path => (existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')) : {})

const names = process.argv.slice(2)
let passed = 0
let failed = 0

/** `count` tells how many tests passed and how many failed; what has no tests counts as one. */
async function step(title, command, args, { more, count } = {}) {
  const started = Date.now()
  const { code, output } = await run(command, args, { show: false, more })
  const isGood = code === 0
  console.log(`${isGood ? 'ok    ' : 'FAILED'} ${title} (${Math.round((Date.now() - started) / 1000)} s)`)
  if (!isGood) console.log(output)
  const [good = 0, bad = 0] = count?.() ?? [Number(isGood)]
  passed += good
  // A run can fail without a failed test, by an error outside of them or before the first.
  failed += isGood ? 0 : Math.max(bad, 1)
}

await install()
rmSync(results, { recursive: true, force: true })
mkdirSync(results, { recursive: true })
const chromium = await browser()
await build()

const unitOptions = ['--reporter=minimal', '--reporter=json', `--outputFile=${unitReport}`]
const browserOptions = ['--config=e2e/playwright.config.ts', '--reporter=dot,json']
if (names.length) {
  unitOptions.push('--passWithNoTests')
  browserOptions.push('--pass-with-no-tests')
}

async function inFiles() {
  await step('types', 'vue-tsc', ['--noEmit'])
  await step('lint', 'npm', ['run', '--silent', 'lint'])
}

async function inUse() {
  await step('unit tests', 'vitest', ['run', ...names, ...unitOptions], {
    count() {
      const { numPassedTests, numFailedTests } = read(unitReport)
      return [numPassedTests, numFailedTests]
    },
  })
  await step('browser tests', 'playwright', ['test', ...names, ...browserOptions], {
    more: {
      CHROMIUM: chromium,
      HEADLESS_SHELL: headlessShell() ?? chromium,
      PLAYWRIGHT_JSON_OUTPUT_FILE: browserReport,
    },
    count() {
      const { expected = 0, flaky = 0, unexpected = 0 } = read(browserReport).stats ?? {}
      return [expected + flaky, unexpected]
    },
  })
}

await Promise.all([names.length ? undefined : inFiles(), inUse()])

console.log(`${passed} passed, ${failed} failed`)
process.exit(failed || !passed ? 1 : 0)
