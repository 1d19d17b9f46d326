// Runs all tests: types, lint, unit tests and browser tests. With names, such as `npm test polls`, it runs only the
// tests in files with such a name. `npm run trials` looks for rare errors: it repeats the browser tests with other
// delays and at other times.
import { randomInt } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { browser, build, headlessShell, install, root, run } from './prepare.mjs'

const results = join(root, 'test-results')
const unitReport = join(results, 'unit.json')
const browserReport = join(results, 'browser.json')
const read = path => (existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')) : {})

/** Unusual times, in the time zones of the hotels. Each round of trials begins at one of them. */
const moments = [
  '2026-11-21T14:00', // a Saturday
  '2026-11-23T06:30', // a Monday, early
  '2026-11-25T23:55', // midnight is during the tests
  '2026-11-30T17:00', // the last day of a month
  '2026-12-31T22:00',
  '2027-03-28T00:55', // daylight saving time begins
  '2026-10-25T01:55', // daylight saving time ends
]

const isTrial = process.argv[2] === '--trials'
const names = process.argv.slice(isTrial ? 3 : 2)
let passed = 0
let failed = 0

/** The steps in progress, with the number of finished tests, and of all tests if it is known. */
const running = new Map()
const { isTTY } = process.stdout
const clearLine = isTTY ? '\r\x1b[K' : ''

function printProgress() {
  if (!running.size) return
  const steps = [...running].map(([title, { doneCount, total }]) => {
    if (total !== undefined) return `${title}: ${doneCount} of ${total}`
    return doneCount ? `${title}: ${doneCount}` : title
  })
  process.stdout.write(`${clearLine}...    ${steps.join(', ')}${isTTY ? '' : '\n'}`)
}

/**
 * Runs a step, and counts its tests. `countTests` returns how many passed and how many failed. A step without it counts
 * as one test.
 */
async function step(title, command, args, { extraEnv, countTests } = {}) {
  const startTime = Date.now()
  const progress = { doneCount: 0, total: undefined }
  running.set(title, progress)
  function onOutput(text) {
    // Each of these characters is a finished test.
    progress.doneCount += text.match(/[·±]/g)?.length ?? 0
    const [, total] = /Running (\d+) tests/.exec(text) ?? []
    if (total) progress.total = total
  }
  const { code, output } = await run(command, args, { show: false, onOutput, extraEnv })
  running.delete(title)
  const hasPassed = code === 0
  const seconds = Math.round((Date.now() - startTime) / 1000)
  console.log(`${clearLine}${hasPassed ? 'ok    ' : 'FAILED'} ${title} (${seconds} s)`)
  if (!hasPassed) console.log(output)

  const [passedTests = 0, failedTests = 0] = countTests ? countTests() : [Number(hasPassed)]
  passed += passedTests
  // A run can fail without a failed test: by an error outside of the tests, or before the first one.
  if (!hasPassed) failed += Math.max(failedTests, 1)
}

await install()
rmSync(results, { recursive: true, force: true })
mkdirSync(results, { recursive: true })
const chromium = await browser()
await build()

const unitOptions = ['--reporter=dot', '--reporter=json', `--outputFile=${unitReport}`]
const browserOptions = ['--config=e2e/playwright.config.ts', '--reporter=dot,json']
if (names.length) {
  unitOptions.push('--passWithNoTests')
  browserOptions.push('--pass-with-no-tests')
}

if (isTrial) browserOptions.push('--retries=0')

/** Returns the tests in a suite, and in those within it, that passed only at the second try. */
function flakyTests({ suites = [], specs = [] }) {
  const flakySpecs = specs.filter(({ tests }) => tests.some(({ status }) => status === 'flaky'))
  const titles = flakySpecs.map(({ file, line, title }) => `e2e/${file}:${line} ${title}`)
  return [...titles, ...suites.flatMap(flakyTests)]
}

async function checkCode() {
  await step('types', 'vue-tsc', ['--noEmit'])
  await step('lint', 'npm', ['run', '--silent', 'lint'])
}

async function unitTests(title = 'unit tests', filters = names, extraEnv = {}) {
  await step(title, 'vitest', ['run', ...filters, ...unitOptions], {
    extraEnv,
    countTests() {
      const { numPassedTests, numFailedTests } = read(unitReport)
      return [numPassedTests, numFailedTests]
    },
  })
}

async function browserTests(title = 'browser tests', extraEnv = {}) {
  await step(title, 'playwright', ['test', ...names, ...browserOptions], {
    extraEnv: {
      CHROMIUM: chromium,
      HEADLESS_SHELL: headlessShell() ?? chromium,
      PLAYWRIGHT_JSON_OUTPUT_FILE: browserReport,
      ...extraEnv,
    },
    countTests() {
      const { expected = 0, flaky = 0, unexpected = 0 } = read(browserReport).stats ?? {}
      return [expected + flaky, unexpected]
    },
  })
}

setInterval(printProgress, isTTY ? 1000 : 30_000).unref()
if (isTrial) {
  const firstSeed = Number(process.env.LATE_SEED ?? randomInt(1_000_000))
  console.log('Trying what is rare: this takes up to an hour. LATE_SEED says with which round it begins.')
  if (!names.length) {
    await unitTests(`random steps, LATE_SEED=${firstSeed}`, ['randomEdits'], { LATE_SEED: firstSeed, TRIALS: 1 })
  }
  for (let seed = firstSeed; seed < firstSeed + 10; seed++) {
    const MOMENT = moments[seed % moments.length]
    await browserTests(`browser tests at ${MOMENT}, LATE_SEED=${seed}`, { MOMENT, LATE_SEED: seed, TRIALS: 1 })
  }
} else if (names.length) {
  await unitTests()
  await browserTests()
} else {
  console.log('Testing: this takes some minutes ...')
  await Promise.all([checkCode(), unitTests().then(() => browserTests())])
}

for (const test of flakyTests(read(browserReport))) console.log(`only at the second try: ${test}`)
console.log(`${passed} passed, ${failed} failed`)
process.exit(failed || !passed ? 1 : 0)
