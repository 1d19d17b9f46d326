// Installs and builds what the other scripts need. Runs with the machine's own Node.js, before anything is installed.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))
const inRoot = (...path) => join(root, ...path)
const isWindows = process.platform === 'win32'

/** Path of the Node.js binary that the project installs. */
export const node = inRoot('node_modules', 'node', 'bin', isWindows ? 'node.exe' : 'node')

const env = { ...process.env, PATH: inRoot('node_modules', '.bin') + delimiter + process.env.PATH }

/**
 * Joins the words of a command, and quotes those with spaces. On Windows, npm and similar commands need a shell, which
 * would split such paths.
 */
const shellLine = words => words.map(word => (/\s/.test(word) ? `"${word}"` : word)).join(' ')

const running = new Set()
let isEnding = false

for (const signal of ['SIGINT', 'SIGTERM']) {
  process.on(signal, () => {
    isEnding = true
    if (!running.size) process.exit(1)
    // A terminal already sends Ctrl-C to all processes. Don't send it again, because some take a second one as a forced
    // exit.
    if (signal !== 'SIGINT' || !process.stdin.isTTY) running.forEach(child => child.kill(signal))
  })
}

/**
 * Runs a command. Returns its exit code and, if `show` is off, its output.
 * `reword` changes what is shown, `onOutput` gets the output that isn't shown.
 */
export function run(command, args, { show = true, reword, onOutput, extraEnv = {} } = {}) {
  return new Promise(resolve => {
    const options = {
      cwd: root,
      env: { ...env, ...extraEnv },
      stdio: show && !reword ? 'inherit' : ['ignore', 'pipe', 'pipe'],
    }
    const child = isWindows
      ? spawn(shellLine([command, ...args]), [], { ...options, shell: true })
      : spawn(command, args, options)
    running.add(child)

    let output = ''
    function handleOutput(text) {
      if (reword) {
        process.stdout.write(reword(text))
        return
      }
      output += text
      onOutput?.(text)
    }
    for (const stream of [child.stdout, child.stderr]) stream?.setEncoding('utf8').on('data', handleOutput)
    child.on('error', error => (output += error))
    child.on('close', code => {
      running.delete(child)
      if (!isEnding) resolve({ code: code ?? 1, output })
      else if (!running.size) process.exit(code ?? 1)
    })
  })
}

async function runOrExit(title, command, args) {
  console.log(title)
  const { code, output } = await run(command, args, { show: false })
  if (code === 0) return
  console.error(output)
  process.exit(code)
}

/** Returns when a file was created here. Files from another version may have older modification dates. */
const changeTime = path => statSync(path, { throwIfNoEntry: false })?.ctimeMs ?? 0

function newest(path) {
  if (!existsSync(path) || !statSync(path).isDirectory()) return changeTime(path)
  return Math.max(changeTime(path), ...readdirSync(path).map(name => newest(join(path, name))))
}

/**
 * A lock file, which is written every second during an installation or build. If it no longer changes, it was left
 * behind.
 */
const lockFile = inRoot('.busy')

/** Takes the lock. Returns false if another process has it. */
function acquireLock() {
  try {
    writeFileSync(lockFile, '', { flag: 'wx' })
    return true
  } catch (error) {
    if (error.code === 'EEXIST') return false
    throw error
  }
}

/** Takes the lock as soon as no other process has it. */
async function waitForLock() {
  let lastChange = 0
  while (!acquireLock()) {
    if (!lastChange) console.log('Waiting for another start of the app ...')
    const isLeftBehind = changeTime(lockFile) === lastChange
    if (isLeftBehind) rmSync(lockFile, { force: true })
    lastChange = changeTime(lockFile)
    await setTimeout(3000)
  }
}

/**
 * Runs the command unless its result is up to date. If another process is already at it, waits for that one instead.
 */
async function runIfOutdated(isUpToDate, title, command, args) {
  if (isUpToDate()) return
  await waitForLock()
  const releaseLock = () => rmSync(lockFile, { force: true })
  process.once('exit', releaseLock)
  const timer = setInterval(() => writeFileSync(lockFile, ''), 1000)
  if (!isUpToDate()) await runOrExit(title, command, args)
  clearInterval(timer)
  // Release the lock now: this process may go on to serve the app for a long time.
  process.off('exit', releaseLock)
  releaseLock()
}

/** Exits if Node.js is too old: npm would silently skip the packages that build the app. */
function requireNewNode() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  const isNewEnough = major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)
  if (isNewEnough) return
  console.error(`Node.js ${process.versions.node} is too old to install the app. It takes 20.19, 22.12 or a newer one.`)
  process.exit(1)
}

export async function install() {
  const isUpToDate = () =>
    changeTime(inRoot('node_modules', '.package-lock.json')) >= changeTime(inRoot('package-lock.json')) &&
    existsSync(node)
  if (!isUpToDate()) requireNewNode()
  await runIfOutdated(isUpToDate, 'Installing what the app is made of ...', 'npm', ['ci', '--include=dev'])
  if (existsSync(node)) return
  console.error('Your npm runs no scripts, and one of them brings the Node.js of the app. Run this, and start again:\n')
  console.error('npm rebuild node --ignore-scripts=false')
  process.exit(1)
}

export async function build() {
  const sources = ['app', 'api', 'index.html', 'vite.config.ts', 'scripts/build', 'package-lock.json']
  const isUpToDate = () => changeTime(inRoot('dist', 'sw.js')) > Math.max(...sources.map(path => newest(inRoot(path))))
  await runIfOutdated(isUpToDate, 'Building the app ...', 'vite', ['build'])
}

const browserNames = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome']

/** Returns the path of the first of these programs that is installed. */
function findOnPath(...names) {
  const folders = process.env.PATH.split(delimiter)
  const paths = names.flatMap(name => folders.map(folder => join(folder, name)))
  return paths.find(existsSync)
}

async function findBrowser() {
  const installedBrowser = findOnPath(...browserNames)
  if (installedBrowser) return installedBrowser
  const { chromium } = await import('@playwright/test')
  const path = chromium.executablePath()
  return existsSync(path) ? path : undefined
}

/** Returns the path of a Chromium: the one in `CHROMIUM`, one that is installed, or one that is installed now. */
export async function browser() {
  const installedBrowser = process.env.CHROMIUM || (await findBrowser())
  if (installedBrowser) return installedBrowser

  const title = 'Installing a browser for the tests ...'
  const isDebianRoot = process.getuid?.() === 0 && spawnSync('apt-get', ['--version']).status === 0
  if (isDebianRoot) {
    const installCommand =
      'apt-get update -qq && DEBIAN_FRONTEND=noninteractive apt-get install -y -qq chromium chromium-headless-shell'
    await runOrExit(title, 'sh', ['-c', installCommand])
  } else {
    await runOrExit(title, 'playwright', ['install', 'chromium'])
  }
  return findBrowser()
}

/**
 * Returns the path of a headless Chromium, if there is one. It needs fewer resources than a normal Chromium, but
 * doesn't support push messages.
 */
export const headlessShell = () => findOnPath('chromium-headless-shell')
