// Everything that must hold: types, lint, unit tests, and what people do in a real browser.
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { browser, build, install, root, run } from './prepare.mjs'

const results = join(root, 'test-results')
const unitReport = join(results, 'unit.json')
const browserReport = join(results, 'browser.json')

async function step(title, command, args, more) {
  const started = Date.now()
  const { code, output } = await run(command, args, { show: false, more })
  const seconds = Math.round((Date.now() - started) / 1000)
  console.log(`${code === 0 ? 'ok    ' : 'FAILED'} ${title} (${seconds} s)`)
  if (code !== 0) console.log(output)
  return code === 0
}

const read = path => (existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')) : undefined)

function counts() {
  const unit = read(unitReport)
  const inBrowser = read(browserReport)?.stats
  return {
    passed: (unit?.numPassedTests ?? 0) + (inBrowser?.expected ?? 0) + (inBrowser?.flaky ?? 0),
    failed: (unit?.numFailedTests ?? 0) + (inBrowser?.unexpected ?? 0),
  }
}

await install()
rmSync(results, { recursive: true, force: true })
mkdirSync(results, { recursive: true })
const chromium = await browser()
await build()

const steps = await Promise.all([
  step('types', 'vue-tsc', ['--noEmit']),
  step('lint', 'npm', ['run', '--silent', 'lint']),
  step('unit tests', 'vitest', ['run', '--reporter=default', '--reporter=json', `--outputFile.json=${unitReport}`]),
])
steps.push(
  await step('browser tests', 'playwright', ['test', '--config=e2e/playwright.config.ts'], {
    CHROMIUM: chromium,
    PLAYWRIGHT_JSON_OUTPUT_FILE: browserReport,
  }),
)

const { passed, failed } = counts()
console.log(`${passed} passed, ${failed} failed`)
process.exit(steps.every(Boolean) && passed > 0 ? 0 : 1)
