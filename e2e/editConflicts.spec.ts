import type { Page } from '@playwright/test'
import { expect, test } from './test.ts'

const save = (page: Page) => page.getByRole('button', { name: 'Save', exact: true }).click()

test('two users edit the same post, and nothing gets lost', async ({ page, browser, baseURL, signIn }) => {
  await signIn('manager')
  // Wait until the server knows that this page is editing the post: from then on, it warns other users.
  const isKnown = page.waitForResponse(/postWriteLock.lock/)
  await page.goto('/#!/news/edit/1')
  await isKnown
  const title = page.getByLabel('Title')
  await expect(title).not.toHaveValue('')

  const other = await (await browser.newContext({ baseURL })).newPage()
  await signIn('admin', '/news/edit/1', other)
  await other.getByRole('button', { name: 'Edit anyway' }).click()
  const othersTitle = other.getByRole('textbox', { name: 'Title' })
  await othersTitle.fill('Park on the upper deck')
  await other.waitForFunction(() => JSON.stringify(localStorage).includes('Park on the upper deck'))

  await title.fill('Park in the yard')
  await page.getByRole('textbox', { name: 'Text' }).fill('The garage is closed.')
  await save(page)
  await expect(page.getByRole('heading', { name: 'Park in the yard' })).toBeVisible()

  // The typed title is still based on an outdated version after a reload. Each save asks again until the conflict is
  // resolved.
  const question = other.getByRole('region', { name: 'Tomás Ferreira also changed this' })
  for (let time = 0; time < 2; time++) {
    await other.reload()
    await other.getByRole('button', { name: 'Continue' }).click()
    await expect(othersTitle).toHaveValue('Park on the upper deck')
    await save(other)
    await expect(question).toBeFocused()
    await expect(question).toContainText('Park in the yard')
  }
  await save(other)
  await expect(question).toBeFocused()
  await question.getByRole('button', { name: 'Use Tomás Ferreira’s' }).click()
  await expect(othersTitle).toHaveValue('Park in the yard')
  await question.getByRole('button', { name: 'Keep mine' }).click()
  await expect(othersTitle).toHaveValue('Park on the upper deck')
  await save(other)
  await expect(other.getByRole('heading', { name: 'Park on the upper deck' })).toBeVisible()
  await expect(other.getByText('The garage is closed.')).toBeVisible()

  // If the users have changed different fields, there is no conflict.
  const isKnownAgain = other.waitForResponse(/postWriteLock.lock/)
  await other.goto('/#!/news/edit/1')
  await isKnownAgain
  await page.goto('/#!/news/edit/1')
  await page.getByRole('button', { name: 'Edit anyway' }).click()
  await othersTitle.fill('Park at the lake')
  await save(other)
  await expect(other.getByRole('heading', { name: 'Park at the lake' })).toBeVisible()
  await page.getByRole('textbox', { name: 'Text' }).fill('The garage opens on Monday.')
  await save(page)
  await expect(page.getByRole('heading', { name: 'Park at the lake' })).toBeVisible()
  await expect(page.getByText('The garage opens on Monday.')).toBeVisible()
})

test('if two users change the same item of a long text, the conflict is about that item alone', async ({
  page,
  browser,
  baseURL,
  hotel,
  signIn,
}) => {
  const rules = ['Keep the pool warm.', 'Lock the sauna.', 'Air the gym.']
  hotel.sql(
    `UPDATE posts SET text = '<p>For everybody</p><ul>${rules.map(rule => `<li><p>${rule}</p></li>`).join('')}</ul>' WHERE ID = 1`,
  )
  const other = await (await browser.newContext({ baseURL })).newPage()
  await signIn('manager')
  await signIn('admin', '/', other)
  const write = async (at: Page, point: string, more: string) => {
    const text = at.getByRole('textbox', { name: 'Text' })
    await text.getByText(point).click()
    await at.keyboard.press('End')
    await at.keyboard.type(more)
  }
  const isKnown = page.waitForResponse(/postWriteLock.lock/)
  await page.goto('/#!/news/edit/1')
  await isKnown
  await write(page, 'Lock the sauna.', ' At ten.')
  await other.goto('/#!/news/edit/1')
  await other.getByRole('button', { name: 'Edit anyway' }).click()
  await write(other, 'Lock the sauna.', ' At nine.')
  await write(other, 'Air the gym.', ' Twice.')
  await save(other)
  await other.getByText('Air the gym. Twice.').waitFor()

  await save(page)
  const question = page.getByRole('region', { name: /also changed this/ })
  await expect(question).toContainText('Lock the sauna. At nine.')
  await expect(question).not.toContainText('Air the gym.')
  await question.getByRole('button', { name: 'Keep both' }).click()
  await save(page)
  const list = page.getByRole('main').getByRole('list').filter({ hasText: 'Keep the pool warm.' })
  await expect(list.getByRole('listitem')).toHaveText([
    'Keep the pool warm.',
    'Lock the sauna. At ten.',
    'Lock the sauna. At nine.',
    'Air the gym. Twice.',
  ])
})

test('saving an entry that was deleted meanwhile reports this once, and then creates a new entry', async ({
  page,
  hotel,
  signIn,
}) => {
  await signIn('manager')
  await page.goto('/#!/news/edit/1')
  await page.getByLabel('Title').fill('Park in the yard')
  hotel.sql('DELETE FROM posts WHERE ID = 1')
  await save(page)
  await expect(page.getByText('This entry no longer exists.')).toBeFocused()
  await expect(page.getByRole('alert')).toHaveCount(0)
  await page.reload()
  await expect(page.getByLabel('Title')).toHaveValue('Park in the yard')
  await save(page)
  await expect(page.getByRole('heading', { name: 'Park in the yard' })).toBeVisible()
})

test('the draft of a change becomes a new entry if the original was deleted', async ({ page, hotel, signIn }) => {
  await signIn('manager', '/news/edit/1')
  await page.getByLabel('Title').fill('Park in the yard')
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Save draft' }).click()
  await page.getByRole('heading', { name: 'Home' }).waitFor()
  hotel.sql('DELETE FROM posts WHERE ID = 1')
  await page.goto('/#!/drafts')
  await page.getByRole('link', { name: 'Park in the yard' }).click()
  await expect(page.getByText('This entry no longer exists.')).toBeVisible()
  await save(page)
  await expect(page.getByRole('heading', { name: 'Park in the yard' })).toBeVisible()
})

test('a declined version is not lost when the version of another user is approved', async ({
  page,
  browser,
  baseURL,
  hotel,
  signIn,
}) => {
  hotel.sql("UPDATE articleVersions SET createrID = 3 WHERE articleID = 3 AND approval = 'declined'")
  await signIn('reception')
  const isKnown = page.waitForResponse(/WriteLock.lock/)
  await page.goto('/#!/handbooks/edit/3')
  await isKnown
  await expect(page.getByRole('textbox', { name: 'Text' })).toContainText('The boxes are in the kitchen')

  const other = await (await browser.newContext({ baseURL })).newPage()
  await signIn('manager', '/handbooks/edit/3', other)
  await other.getByRole('button', { name: 'Edit anyway' }).click()
  await other.getByRole('textbox', { name: 'Text' }).fill('Call 999.')
  await save(other)
  await expect(other.getByRole('main')).toContainText('Call 999.')

  await page.getByLabel('Title').fill('First aid')
  await save(page)
  const question = page.getByRole('region', { name: 'Tomás Ferreira also changed this' })
  await expect(question).toContainText('The boxes are in the kitchen')
})
