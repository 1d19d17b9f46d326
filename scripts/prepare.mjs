// What the other scripts need in place. Runs with the machine's own Node.js, before anything is installed.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))
const inRoot = (...path) => join(root, ...path)
const isWindows = process.platform === 'win32'

/** The Node.js that the project brings along. */
export const node = inRoot('node_modules', 'node', 'bin', isWindows ? 'node.exe' : 'node')

const env = { ...process.env, PATH: inRoot('node_modules', '.bin') + delimiter + process.env.PATH }

/** Windows finds npm and its like only by a shell, for which a blank in a path ends the word. */
const shellLine = words => words.map(word => (/\s/.test(word) ? `"${word}"` : word)).join(' ')

const running = new Set()
let isEnding = false

for (const signal of ['SIGINT', 'SIGTERM']) {
  process.on(signal, () => {
    isEnding = true
    if (!running.size) process.exit(1)
    // A terminal sends its Ctrl-C to all of them, and some take a second one for impatience.
    if (signal !== 'SIGINT' || !process.stdin.isTTY) running.forEach(child => child.kill(signal))
  })
}

/**
 * Runs a command to its end; gives its exit code and, when it isn't shown, what it printed.
 * `reword` changes what is shown, `hear` is told all that isn't.
 */
export function run(command, args, { show = true, reword, hear, more = {} } = {}) {
  return new Promise(done => {
    const stdio = show && !reword ? 'inherit' : ['ignore', 'pipe', 'pipe']
    const [program, values] = isWindows ? [shellLine([command, ...args]), []] : [command, args]
    const child = spawn(program, values, { cwd: root, env: { ...env, ...more }, stdio, shell: isWindows })
    let output = ''
    running.add(child)
    const take = data => {
      if (reword) return process.stdout.write(reword(data))
      output += data
      hear?.(data)
    }
    for (const stream of [child.stdout, child.stderr]) stream?.setEncoding('utf8').on('data', take)
    child.on('error', error => (output += error))
    child.on('close', code => {
      running.delete(child)
      if (!isEnding) done({ code: code ?? 1, output })
      else if (!running.size) process.exit(code ?? 1)
    })
  })
}

async function must(title, command, args) {
  console.log(title)
  const { code, output } = await run(command, args, { show: false })
  if (code === 0) return
  console.error(output)
  process.exit(code)
}

/** When a file came here, since those of another version bring older dates along. */
const changed = path => statSync(path, { throwIfNoEntry: false })?.ctimeMs ?? 0

function newest(path) {
  if (!existsSync(path) || !statSync(path).isDirectory()) return changed(path)
  return Math.max(changed(path), ...readdirSync(path).map(name => newest(join(path, name))))
}

/** Written anew each second while somebody installs or builds; one that no longer changes was left behind. */
const busy = inRoot('.busy')

/** Of several who begin together, only one gets through. */
function takeTurn() {
  try {
    writeFileSync(busy, '', { flag: 'wx' })
    return true
  } catch (error) {
    if (error.code === 'EEXIST') return false
    throw error
  }
}

/** Two at once would ruin it for both: the second one waits, and finds it done. */
async function makeCurrent(isCurrent, title, command, args) {
  if (isCurrent()) return
  for (let seen = 0; !takeTurn(); await setTimeout(3000)) {
    if (!seen) console.log('Waiting for another start of the app ...')
    if (changed(busy) === seen) rmSync(busy, { force: true })
    seen = changed(busy)
  }
  const endBusy = () => rmSync(busy, { force: true })
  process.once('exit', endBusy)
  const timer = setInterval(() => writeFileSync(busy, ''), 1000)
  if (!isCurrent()) await must(title, command, args)
  clearInterval(timer)
  // While this one serves, the next may be at it.
  process.off('exit', endBusy)
  endBusy()
}

/** With an older one, npm leaves out what builds the app, and tells nobody. */
function requireNewNode() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)) return
  console.error(`Node.js ${process.versions.node} is too old to install the app. It takes 20.19, 22.12 or a newer one.`)
  process.exit(1)
}

export async function install() {
  const isCurrent = () =>
    changed(inRoot('node_modules', '.package-lock.json')) >= changed(inRoot('package-lock.json')) && existsSync(node)
  if (!isCurrent()) requireNewNode()
  await makeCurrent(isCurrent, 'Installing what the app is made of ...', 'npm', ['ci', '--include=dev'])
  if (existsSync(node)) return
  console.error('Your npm runs no scripts, and one of them brings the Node.js of the app. Run this, and start again:\n')
  console.error('npm rebuild node --ignore-scripts=false')
  process.exit(1)
}

export async function build() {
  const sources = ['app', 'api', 'index.html', 'vite.config.ts', 'scripts/build', 'package-lock.json']
  const isCurrent = () => changed(inRoot('dist', 'sw.js')) > Math.max(...sources.map(path => newest(inRoot(path))))
  await makeCurrent(isCurrent, 'Building the app ...', 'vite', ['build'])
}

const browserNames = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome']

function findOnPath(...names) {
  const folders = process.env.PATH.split(delimiter)
  return names.flatMap(name => folders.map(folder => join(folder, name))).find(existsSync)
}

/** The path of a Chromium: that of `CHROMIUM`, the machine's own, or one that is installed now. */
export async function browser() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM
  const { chromium } = await import('@playwright/test')
  const find = () =>
    findOnPath(...browserNames) ?? (existsSync(chromium.executablePath()) ? chromium.executablePath() : undefined)
  const found = find()
  if (found) return found
  const isDebianRoot = process.getuid?.() === 0 && spawnSync('apt-get', ['--version']).status === 0
  if (isDebianRoot) {
    await must('Installing a browser for the tests ...', 'sh', [
      '-c',
      'apt-get update -qq && DEBIAN_FRONTEND=noninteractive apt-get install -y -qq chromium chromium-headless-shell',
    ])
  } else await must('Installing a browser for the tests ...', 'playwright', ['install', 'chromium'])
  return find()
}

/** A Chromium without windows, if there is one: it takes less of the machine, and can do all but push messages. */
export const headlessShell = () => findOnPath('chromium-headless-shell')
