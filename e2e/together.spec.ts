import { expect, test } from './test.ts'

test('two people change the same news, and no word gets lost', async ({ page, browser, baseURL, signIn }) => {
  await signIn('manager')
  // Others are warned from then on.
  const isKnown = page.waitForResponse(/postWriteLock.lock/)
  await page.goto('/#!/news/edit/1')
  await isKnown
  const title = page.getByLabel('Title')
  await expect(title).not.toHaveValue('')

  const other = await (await browser.newContext({ baseURL })).newPage()
  await signIn('admin', other)
  await other.goto('/#!/news/edit/1')
  await other.getByRole('button', { name: 'Edit anyway' }).click()
  const othersTitle = other.getByLabel('Title')
  await othersTitle.fill('Park on the upper deck')
  await other.waitForFunction(() => JSON.stringify(localStorage).includes('Park on the upper deck'))

  await title.fill('Park in the yard')
  await page.getByRole('textbox', { name: 'Text' }).fill('The garage is closed.')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await expect(page.getByRole('heading', { name: 'Park in the yard' })).toBeVisible()

  // What she has typed by then is older than the entry, also after a reload.
  await other.reload()
  await other.getByRole('button', { name: 'Go on' }).click()
  await expect(othersTitle).toHaveValue('Park on the upper deck')
  await other.getByRole('button', { name: 'Save', exact: true }).click()
  const words = other.getByRole('region', { name: 'Changed by Tomás Ferreira' })
  await expect(words).toContainText('Park in the yard')
  await expect(othersTitle).toHaveValue('Park on the upper deck')
  await other.getByRole('button', { name: 'Save', exact: true }).click()
  await expect(other.getByRole('heading', { name: 'Park on the upper deck' })).toBeVisible()
  await expect(other.getByText('The garage is closed.')).toBeVisible()

  // Where they have changed different things, nobody is asked.
  const isKnownAgain = other.waitForResponse(/postWriteLock.lock/)
  await other.goto('/#!/news/edit/1')
  await isKnownAgain
  await page.goto('/#!/news/edit/1')
  await page.getByRole('button', { name: 'Edit anyway' }).click()
  await othersTitle.fill('Park at the lake')
  await other.getByRole('button', { name: 'Save', exact: true }).click()
  await expect(other.getByRole('heading', { name: 'Park at the lake' })).toBeVisible()
  await page.getByRole('textbox', { name: 'Text' }).fill('The garage opens on Monday.')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await expect(page.getByRole('heading', { name: 'Park at the lake' })).toBeVisible()
  await expect(page.getByText('The garage opens on Monday.')).toBeVisible()
})
