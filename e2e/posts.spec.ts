import { expect, test } from './test.ts'

test('an idea is found by its state, read and liked, and the way back leads to the same list', async ({
  page,
  signIn,
}) => {
  await signIn('reception')
  await page.goto('/#!/ideas')
  const rows = page.getByRole('main').getByRole('link')
  const idea = rows.filter({ hasText: 'A tray for shoes' })
  await expect(idea).toContainText('New')

  await page.getByRole('button', { name: /^Filter/ }).click()
  await page.getByRole('radio', { name: 'Implementation' }).check()
  await page.getByRole('button', { name: 'Show list' }).click()
  await expect(rows).toHaveCount(1)
  await idea.click()
  const like = page.getByRole('button', { name: 'Like', exact: true })
  await like.click()
  await expect(like).toHaveAttribute('aria-pressed', 'true')
  await expect(page.getByRole('button', { name: 'One like' })).toBeVisible()
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(rows).toHaveCount(1)
  await expect(idea).not.toContainText('New')

  await idea.click()
  await page.reload()
  await expect(like).toHaveAttribute('aria-pressed', 'true')
})

test('a post that is gone says so and leads to its list; without a network, what was read stays readable', async ({
  page,
  context,
  signIn,
}) => {
  await signIn('reception')
  await page.goto('/#!/news')
  const row = page.getByRole('link', { name: /The tap in 214/ })
  await expect(page.getByRole('heading', { name: 'News' })).toBeVisible()
  await page.goto('/#!/news/detail/99999')
  await page
    .getByRole('dialog', { name: /not (allowed|found)/ })
    .getByRole('button', { name: 'OK' })
    .click()
  const heading = page.getByRole('heading', { name: 'The tap in 214 drips again' })
  await row.click()
  await expect(heading).toBeVisible()
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(row).toBeVisible()

  await context.setOffline(true)
  await row.click()
  await expect(heading).toBeVisible()
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('link', { name: /Fire drill/ }).click()
  await expect(page.getByText('Please check your internet connection')).toBeVisible()
  await context.setOffline(false)
  await expect(page.getByRole('heading', { name: /Fire drill/ })).toBeVisible()
})
