import { expectAccessible } from './accessibility.ts'
import { expect, test } from './test.ts'
import type { Page } from '@playwright/test'

const module = (moduleType: string, config: object = {}) => ({ moduleType, config, columnOptions: [] })

/** Imports a dashboard, since these modules can't be added by hand. */
async function importBoard(page: Page, columns: object[][]) {
  await page.goto('/#!/dashboard')
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await page.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Import / export' }).click()
  const text = JSON.stringify({ boardType: 'mobileAppBoard', columns })
  await page.getByLabel('The dashboard as text').fill(text)
  await page.getByRole('button', { name: 'Import' }).click()
  await expect(page.getByRole('dialog')).toBeHidden()
}

test('the activity stream comes last on a board, and the start page opens with its tab', async ({ page, signIn }) => {
  await signIn('manager')
  await importBoard(page, [
    [module('activityStream', { streamType: 'Notifications' })],
    [module('announcements')],
    [module('home')],
  ])
  // The board was imported in edit mode, which this switch ends.
  await page.getByRole('switch', { name: 'Edit dashboard' }).click()
  const stream = page.getByRole('region', { name: 'What happened' })
  await expect(stream.getByRole('tab', { name: 'Notifications' })).toHaveAttribute('aria-selected', 'true')
  const topOf = async (name: string) => (await page.getByRole('region', { name }).boundingBox())!.y
  expect(await topOf('What happened')).toBeGreaterThan(await topOf('Profile'))
  await expectAccessible(page)

  // The selected tab survives a refresh of the board and the back button, but isn't stored.
  await stream.getByRole('tab', { name: 'Activities' }).click()
  await page.getByRole('button', { name: 'Dashboard', exact: true }).click()
  await page.waitForLoadState('networkidle')
  await stream.getByRole('link').nth(3).click()
  await expect(page).toHaveURL(/detail/)
  await page.goBack()
  await expect(stream.getByRole('tab', { name: 'Activities' })).toHaveAttribute('aria-selected', 'true')
  await page.goto('/#!/home')
  await expect(page.getByRole('tab', { name: 'Notifications' })).toHaveAttribute('aria-selected', 'true')

  await page.goto('/#!/dashboard')
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await page.getByRole('button', { name: 'Actions for What happened' }).click()
  await page.getByRole('menuitem', { name: 'Edit' }).click()
  await page.getByRole('radio', { name: 'Moments' }).check()
  await page.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await page.waitForLoadState('networkidle')
  await page.goto('/#!/home')
  await expect(page.getByRole('tab', { name: 'Moments' })).toHaveAttribute('aria-selected', 'true')
})

test('app news can be dismissed one by one, then the tips follow', async ({ page, signIn }) => {
  await signIn('manager')
  await importBoard(page, [[module('tippUpdate', { type: 'tippsAndUpdates' })], [], []])
  await page.getByRole('button', { name: 'Done', exact: true }).click()
  const tips = page.getByRole('region', { name: 'Tips and news' })
  await tips.getByRole('button', { name: 'Next one' }).click()
  // "Got it" dismisses the visible tip, not the first one of the list.
  await tips.getByRole('button', { name: 'Archives of files' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Got it' }).click()
  await expect(tips.getByRole('button', { name: 'New: videos in comments' })).toBeVisible()
  await tips.getByRole('button', { name: 'Got it' }).click()
  await expect(tips.getByRole('button', { name: 'Swipe notifications away' })).toBeVisible()
  await tips.getByRole('button', { name: 'Got it' }).click()
  await expect(tips).toContainText('You’re all caught up.')
  await page.waitForLoadState('networkidle')
  await page.reload()
  await expect(tips).toContainText('You’re all caught up.')
})
