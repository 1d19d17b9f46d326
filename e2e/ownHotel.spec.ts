import type { Page } from '@playwright/test'
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from './test.ts'

const inProject = (path: string) => fileURLToPath(new URL(`../${path}`, import.meta.url))
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

/** The server as its first start leaves it: with a hotel from a file, and what it printed. */
async function openOwnHotel(folder: string) {
  const server = spawn(process.execPath, [inProject('server/main.ts')], {
    env: { PATH: process.env.PATH, PORT: '0', DATA_DIR: folder, HOTEL_FILE: inProject('docs/hotel.xlsx') },
  })
  let words = ''
  for await (const chunk of server.stdout.iterator({ destroyOnReturn: false })) {
    words += chunk
    if (/^Password .*\n/m.test(words)) break
  }
  return { server, address: /^http:.*$/m.exec(words)![0], password: /^Password +(\S+)$/m.exec(words)![1]! }
}

async function enter(page: Page, address: string, name: string, password: string) {
  await page.goto(address)
  await page.getByLabel('Name', { exact: true }).fill(name)
  await page.keyboard.press('Enter')
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.keyboard.press('Enter')
}

/** One question before the app begins. */
async function takeStep(page: Page, title: string) {
  await expect(page.getByRole('heading', { name: title })).toBeVisible()
  await press(page, 'Continue')
}

test.skip(({ answersLate }) => answersLate, 'No proxy stands before this server.')

test('in a new hotel somebody registers a housekeeper, who cleans the first room', async ({ browser }) => {
  const folder = mkdtempSync(join(tmpdir(), 'hotel-'))
  const { server, address, password } = await openOwnHotel(folder)
  const [admin, nina] = [await browser.newPage(), await browser.newPage()]
  try {
    await enter(admin, address, 'admin', password)
    await takeStep(admin, 'Welcome to My hotel')
    await admin.getByRole('radio', { name: 'Male', exact: true }).check()
    await admin.getByRole('radio', { name: 'he (as a man)' }).check()
    await takeStep(admin, 'About you')
    await takeStep(admin, 'Profile picture')
    for (const field of ['E-mail', 'Repeat the e-mail address'])
      await admin.getByRole('textbox', { name: field, exact: true }).fill('admin@hotel.example')
    await takeStep(admin, 'E-mail')
    await press(admin, 'Menu')
    await admin.getByRole('link', { name: 'Members' }).click()
    await admin.getByRole('link', { name: 'New', exact: true }).click()
    await admin.getByLabel('First name').fill('Nina')
    await admin.getByLabel('Last name').fill('Berg')
    await admin.getByRole('radio', { name: 'Female' }).check()
    await admin.getByRole('radio', { name: 'she (as a woman)' }).check()
    await admin.getByLabel('Department').fill('Housekeeping')
    await press(admin, 'Housekeeping')
    await press(admin, 'Generate password')
    await press(admin, 'Save')
    const told = admin.getByRole('dialog', { name: 'Registered' }).locator('strong')
    await expect(told).toHaveCount(2)
    const [login = '', first = ''] = await told.allInnerTexts()
    await press(admin, 'OK')
    await admin.getByRole('heading', { name: 'Nina Berg' }).waitFor()

    await enter(nina, address, login, first)
    for (const title of ['Welcome to My hotel', 'Profile picture', 'E-mail']) await takeStep(nina, title)
    await nina.getByLabel('Old password').fill(first)
    await nina.getByLabel('New password', { exact: true }).fill('linen cupboard 3')
    await nina.getByLabel('Repeat the new password').fill('linen cupboard 3')
    await takeStep(nina, 'A password of your own')
    // Her rooms come before all else.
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

    await admin.goto(`${address}#!/housekeeping/overview`)
    await expect(admin.getByText('11 to go')).toBeVisible()
  } finally {
    await Promise.all([admin.close(), nina.close()])
    server.kill()
    rmSync(folder, { recursive: true, force: true })
  }
})
