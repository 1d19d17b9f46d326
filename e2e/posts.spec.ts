import { expect, test } from './test.ts'

test('an idea is filtered by state, read and liked, and the back button returns to the same list', async ({
  page,
  signIn,
}) => {
  await signIn('reception', '/ideas')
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

test('a missing post leads back to the list; offline, posts that were read before can still be opened', async ({
  page,
  context,
  signIn,
}) => {
  await signIn('reception', '/news')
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

test('several news are archived together, and one of them is restored', async ({ page, signIn }) => {
  await signIn('reception', '/news')
  const rows = page.getByRole('main').getByRole('link')
  const more = page.getByRole('button', { name: 'More' })
  const titles = ['The tap in 214 drips again', 'Welcome, Leo!']
  await more.click()
  await page.getByRole('menuitem', { name: 'Select multiple' }).click()
  await page.getByRole('checkbox', { name: titles[0] }).check()
  // While a row is selected, a tap on another one selects it, too, instead of opening it.
  await page.getByRole('checkbox', { name: titles[1] }).locator('..').click()
  await expect(page.getByRole('status').filter({ hasText: '2 selected' })).toBeVisible()
  await page.getByRole('button', { name: 'Archive' }).click()
  for (const title of titles) await expect(page.getByText(title)).toBeHidden()

  await page.goto('/#!/news?filter=/myArchive')
  await rows.filter({ hasText: titles[1] }).click()
  await expect(page.getByRole('heading', { name: titles[1] })).toBeVisible()
  await more.click()
  await page.getByRole('menuitem', { name: 'Unarchive' }).click()
  await expect(rows.filter({ hasText: titles[0] })).toBeVisible()
  await expect(rows.filter({ hasText: titles[1] })).toBeHidden()
  await page.goto('/#!/news')
  await expect(rows.filter({ hasText: titles[1] })).toBeVisible()
})

test('each new state of an idea needs a reason, which everybody can read and print', async ({
  page,
  browser,
  baseURL,
  signIn,
}) => {
  await signIn('manager', '/ideas')
  await page.getByRole('link', { name: /Quiet hour/ }).click()
  const progress = page.getByRole('region', { name: 'State' })
  const dialog = page.getByRole('dialog', { name: 'Change the state' })
  for (const [state, reason] of [
    ['Implementation', 'From Monday on'],
    ['Accomplished', 'Everybody has slept well'],
  ] as const) {
    await progress.getByRole('button', { name: 'Change the state' }).click()
    await dialog.getByRole('radio', { name: state }).check()
    await dialog.getByRole('button', { name: 'Save' }).click()
    await expect(dialog).toContainText('Please enter a reason')
    await dialog.getByRole('textbox', { name: 'Reason' }).fill(reason)
    await dialog.getByRole('button', { name: 'Save' }).click()
    await expect(dialog).toBeHidden()
    await expect(progress).toContainText(reason)
  }

  const other = await browser.newPage({ baseURL })
  await signIn('reception', '/ideas', other)
  await other.getByRole('link', { name: /Quiet hour.*Accomplished/ }).click()
  const shown = other.getByRole('region', { name: 'State' })
  await expect(shown).toContainText('Everybody has slept well')
  await expect(shown.getByRole('button', { name: 'Change the state' })).toBeHidden()
  await shown.getByText('Earlier states').click()
  await expect(shown.getByText('From Monday on')).toBeVisible()

  await other.getByRole('button', { name: 'More' }).first().click()
  await other.getByRole('menuitem', { name: 'Create PDF' }).click()
  const download = other.waitForEvent('download')
  await other.getByRole('button', { name: 'Download' }).click()
  expect((await download).suggestedFilename()).toBe('Quiet hour in the staff room after lunch.pdf')
})
