import { expect, test } from './test.ts'
import type { Locator } from '@playwright/test'

// Use a window that is tall enough for whole lists.
test.use({ viewport: { width: 390, height: 2600 } })

test('a bar links to exactly as many entries as it counts, and the tree of places leads down to them', async ({
  page,
  signIn,
}) => {
  await signIn('admin')
  const main = page.getByRole('main')
  const entries = main.locator('a[href*="/repair/detail/"]')
  const countOf = async (link: Locator) => Number(/\d+$/.exec((await link.getAttribute('aria-label'))!))
  for (const [tab, bar] of [
    ['created', /^CW .*, Done: /],
    ['priorities', /^Maximum, Count done: /],
    ['priorities', /^Low, Count (created|overall): /],
  ] as const) {
    await page.goto(`/#!/statistics/repair?tab=${tab}`)
    const link = main.getByRole('link', { name: bar }).first()
    const count = await countOf(link)
    expect(count).toBeGreaterThan(0)
    await link.click()
    await expect(entries).toHaveCount(count)
  }

  await page.goto('/#!/statistics/repair?tab=priorities')
  await page.getByRole('tab', { name: 'Places' }).click()
  await main.getByRole('button', { name: /^Floor 2: / }).click()
  const room = main.getByRole('link', { name: /^2\d\d: / }).first()
  const count = await countOf(room)
  await room.click()
  await expect(entries).toHaveCount(count)
})
