import { expect, test } from './test.ts'

// Tall enough for whole lists.
test.use({ viewport: { width: 390, height: 2600 } })

test('a bar leads to as many entries as it says, and a tree of places down to them', async ({ page, signIn }) => {
  await signIn('admin')
  await page.goto('/#!/statistics/repair?tab=priorities')
  const main = page.getByRole('main')
  const entries = main.locator('a[href*="/repair/detail/"]')
  for (const bar of [/Count done .*Maximum$/, /Count (created|overall) Low$/]) {
    const link = main.getByRole('link', { name: bar })
    const count = parseInt((await link.getAttribute('aria-label'))!)
    expect(count).toBeGreaterThan(0)
    await link.click()
    await expect(entries).toHaveCount(count)
    await page.goBack()
  }

  await page.getByRole('tab', { name: 'Places' }).click()
  await main.getByRole('button', { name: /Floor 2$/ }).click()
  const room = main.getByRole('link', { name: /^\d+ 2\d\d$/ }).first()
  const count = parseInt((await room.getAttribute('aria-label'))!)
  await room.click()
  await expect(entries).toHaveCount(count)
})
