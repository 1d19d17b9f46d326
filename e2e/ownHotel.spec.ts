import type { Page } from '@playwright/test'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { fileURLToPath } from 'node:url'
import { clockOptions } from './server.ts'
import { expect, test } from './test.ts'

const inProject = (path: string) => fileURLToPath(new URL(`../${path}`, import.meta.url))
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

/** Starts the server with a hotel from a file. Returns the process and its output. */
async function startServer(folder: string, file: string, port = '0') {
  const { PATH, AHEAD } = process.env
  const server = spawn(process.execPath, [...clockOptions, inProject('server/main.ts')], {
    env: { PATH, AHEAD, PORT: port, DATA_DIR: folder, HOTEL_FILE: file },
  })
  let words = ''
  for await (const chunk of server.stdout.iterator({ destroyOnReturn: false })) {
    words += chunk
    if (/^Read from .*\n.+\n/m.test(words)) break
  }
  return { server, words }
}

/** Moves today's work to yesterday. */
function moveWorkToYesterday(folder: string) {
  const database = new DatabaseSync(join(folder, 'hotel.sqlite'))
  database.exec(`
    DELETE FROM works WHERE day > (SELECT max(day) FROM quorlDays);
    DELETE FROM workDays;
    UPDATE works SET day = day - 1;
    UPDATE quorlDays SET day = day - 1;
  `)
  database.close()
}

async function typeLogin(page: Page, address: string, name: string, password: string) {
  await page.goto(address)
  await page.getByLabel('Name', { exact: true }).fill(name)
  await page.keyboard.press('Enter')
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.keyboard.press('Enter')
}

/** Confirms one step of the setup at the first sign-in. */
async function completeStep(page: Page, title: string) {
  await expect(page.getByRole('heading', { name: title })).toBeVisible()
  await press(page, 'Continue')
}

test('a hotel from a file works through its first three days', async ({ browser }) => {
  test.slow()
  const folder = mkdtempSync(join(tmpdir(), 'hotel-'))
  const file = join(folder, 'hotel.csv')
  const groups = (name: string) => [`Group;Formerly;May do;Rooms;Credits a day`, `${name};Housekeeping;rooms;clean;50`]
  const places = ['Floor;Number;Kind', '1;101;Double', '1;102;Double', '1;Lobby;Common area']
  writeFileSync(file, ['Hotel;Villa Anna', ...groups('Housekeeping'), ...places].join('\n'))
  let { server, words } = await startServer(folder, file)
  const address = /^http:.*$/m.exec(words)![0]
  const password = /^Password +(\S+)$/m.exec(words)![1]!
  async function goToNextDay() {
    server.kill()
    await once(server, 'exit')
    moveWorkToYesterday(folder)
    ;({ server, words } = await startServer(folder, file, new URL(address).port))
  }
  const [admin, nina] = [await browser.newPage(), await browser.newPage()]
  try {
    await typeLogin(admin, address, 'admin', password)
    await completeStep(admin, 'Welcome to Villa Anna')
    await admin.getByRole('radio', { name: 'Male', exact: true }).check()
    await admin.getByRole('radio', { name: 'he / him' }).check()
    await completeStep(admin, 'About you')
    await completeStep(admin, 'Profile picture')
    for (const field of ['E-mail', 'Confirm e-mail address'])
      await admin.getByRole('textbox', { name: field, exact: true }).fill('admin@hotel.example')
    await completeStep(admin, 'E-mail')
    await press(admin, 'Menu')
    await admin.getByRole('link', { name: 'Members' }).click()
    await admin.getByRole('heading', { name: 'Members' }).waitFor()
    await admin.getByRole('button', { name: 'New', exact: true }).click()
    await admin.getByLabel('First name').fill('Nina')
    await admin.getByLabel('Last name').fill('Berg')
    await admin.getByRole('radio', { name: 'Female' }).check()
    await admin.getByRole('radio', { name: 'she / her' }).check()
    await admin.getByLabel('Department').fill('Housekeeping')
    await press(admin, 'Housekeeping')
    await press(admin, 'Generate password')
    await press(admin, 'Save')
    const loginData = admin.getByRole('dialog', { name: 'Registered' }).locator('strong')
    await expect(loginData).toHaveCount(2)
    const [login = '', first = ''] = await loginData.allInnerTexts()
    await press(admin, 'OK')
    await admin.getByRole('heading', { name: 'Nina Berg' }).waitFor()

    await typeLogin(nina, address, login, first)
    await completeStep(nina, 'Welcome to Villa Anna')
    const replacePassword = async (old: string, own: string) => {
      for (const title of ['Profile picture', 'E-mail']) await completeStep(nina, title)
      await nina.getByLabel('Old password').fill(old)
      await nina.getByLabel('New password', { exact: true }).fill(own)
      await nina.getByLabel('Confirm new password').fill(own)
      await completeStep(nina, 'Your own password')
    }
    await replacePassword(first, 'linen cupboard 3')
    // For housekeepers, their rooms come first in the menu.
    await press(nina, 'Menu')
    await expect(
      nina
        .getByRole('navigation')
        .getByRole('link', { name: /Handovers|Housekeeping/ })
        .first(),
    ).toHaveText('Housekeeping')
    await nina.getByRole('link', { name: 'Housekeeping' }).click()
    await expect(nina.getByRole('button', { name: /^Housekeeping \(mine\)/ })).toBeVisible()
    await nina.getByRole('link', { name: /^101/ }).click()
    await press(nina, 'Start cleaning')
    await press(nina, 'Clean')
    await expect(nina.getByRole('button', { name: 'Clean', exact: true })).toBeHidden()

    await goToNextDay()
    await admin.goto(`${address}#!/housekeeping/overview`)
    await expect(admin.getByText('3 to go')).toBeVisible()
    // Nobody has slept in 102, so it needs no cleaning.
    await admin.getByRole('tab', { name: 'Rooms compact' }).click()
    await press(admin, 'More')
    await admin.getByText('Select multiple').click()
    await admin.getByText('102', { exact: true }).click()
    await press(admin, 'Room status')
    await press(admin, 'Inspected')
    await expect(admin.getByText('2 to go')).toBeVisible()
    await nina.goto(`${address}#!/housekeeping?mine=1`)
    await expect(nina.getByRole('link', { name: /^101/ })).toBeVisible()
    await expect(nina.getByRole('link', { name: /^102/ })).toBeHidden()

    // Nina's group gets another name in the file, and she has forgotten her password.
    // Sign out first: after the reset, an open page reloads itself, which could cancel the `goto` of the next login.
    await nina.goto(`${address}#!/logout`)
    await nina.getByRole('button', { name: 'Continue' }).waitFor()
    writeFileSync(file, [...groups('Floors'), ...places].join('\n'))
    await goToNextDay()
    expect(words).toContain('Groups: 1 changed')
    await admin.goto(`${address}#!/settings/profileSettings?userID=2`)
    await press(admin, 'Reset password')
    await admin.getByLabel('New password', { exact: true }).fill('fresh towels 4')
    await admin.getByLabel('Confirm new password').fill('fresh towels 4')
    await admin.getByLabel('Reason').fill('She has forgotten it')
    await admin.getByRole('checkbox', { name: /^I confirm that/ }).check()
    await admin.getByRole('dialog').getByRole('button', { name: 'Save' }).click()
    await admin.getByText(`sign in with the name “${login}”`).waitFor()
    await typeLogin(nina, address, login, 'fresh towels 4')
    await replacePassword('fresh towels 4', 'linen cupboard 5')
    await nina.goto(`${address}#!/housekeeping?mine=1`)
    await expect(nina.getByRole('link', { name: /^102/ })).toBeVisible()
  } finally {
    server.kill()
    await Promise.all([admin.close(), nina.close()])
    rmSync(folder, { recursive: true, force: true })
  }
})
