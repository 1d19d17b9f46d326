import type { Page } from '@playwright/test'
import type { PostAnswer } from '../api/posts/posts.ts'
import { expectAccessible } from './accessibility.ts'
import { expect, test } from './test.ts'

const open = async (page: Page, title: RegExp) => {
  await page.goto('/#!/handovers')
  await page.getByRole('heading', { name: 'Handovers' }).waitFor()
  await page.getByRole('link', { name: title }).click()
}

test('a waiting guest is answered in the chat, and replies there', async ({ page, signIn }) => {
  await signIn('reception')
  await page.getByRole('button', { name: /^Notifications/ }).click()
  await page.getByRole('link', { name: /Ingrid Berglund/ }).click()
  const guest = page.getByRole('heading', { name: 'Ingrid Berglund' })
  await expect(guest).toBeVisible()
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(page.getByText(/Waiting for an answer/)).toBeVisible()
  await page.getByRole('button', { name: 'Chat' }).click()
  await expect(guest).toBeVisible()
  const messages = page.getByRole('main').getByRole('listitem')
  await expect(messages).toHaveCount(3)
  await page.getByLabel('Message...').fill('Of course: soup, bread and cheese.')
  await page.getByRole('button', { name: 'Send' }).click()
  await expect(messages).toHaveCount(5)
  await expect(messages.nth(3).getByRole('img', { name: /^Read/ })).toBeVisible()
  await expect(messages.nth(4)).toContainText('Ingrid Berglund')
  await expectAccessible(page, 'main')

  await page.reload()
  await expect(messages.nth(3)).toContainText('soup, bread and cheese')
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(page.getByText(/Waiting for an answer/)).toBeVisible()
})

test('comments about a guest never get into the chat with that guest', async ({ page, hotel, signIn }) => {
  // Delete the thread, so that the first comment of the staff has to create it.
  hotel.sql("DELETE FROM commentThreads WHERE kind = 'handover' AND type = 'STANDARD'")
  await signIn('reception')
  await page.getByRole('button', { name: /^Notifications/ }).click()
  await page.getByRole('link', { name: /Ingrid Berglund/ }).click()
  const message = page.getByLabel('Message...')
  await message.waitFor()
  const chat = page.url()
  await page.getByRole('button', { name: 'Back' }).click()
  await page.route('**/comments/create', route => route.abort())
  const comment = page.getByRole('textbox', { name: 'Comment...' })
  await comment.fill('She is never content')
  await page.getByRole('button', { name: 'Comment', exact: true }).click()
  const waiting = page.getByText('Will be sent as soon as you’re back online')
  await waiting.waitFor()
  await comment.fill('Nor are her children')
  await page.goto(chat)
  await page.getByRole('button', { name: 'Save draft' }).click()
  await expect(message).toHaveValue('')
  await expect(waiting).toBeHidden()
  await page.unrouteAll()
  const sent = page.waitForResponse('**/comments/create')
  await page.evaluate(() => ['pause', 'resume'].forEach(name => document.dispatchEvent(new Event(name))))
  await (await sent).finished()
  await expect(page.getByRole('main').getByRole('listitem')).toHaveCount(3)
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(comment).toHaveText('Nor are her children')
})

test('a partner action runs once despite double taps, lost responses and reloads, and can be repeated on purpose', async ({
  page,
  signIn,
}) => {
  await signIn('reception')
  await open(page, /Review/)
  const results = page.getByRole('region', { name: 'Actions' })
  const thanks = results.getByRole('heading', { name: 'Say thank you' })
  const thank = page.getByRole('button', { name: 'Say thank you' })
  await expect(thanks).toHaveCount(1)

  // The server receives the request, but its response gets lost.
  await page.route(
    '**/doAction',
    async route => {
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )
  await thank.dblclick()
  await expect(results.getByText('In progress')).toBeVisible()
  await page.reload()
  await expect(results.getByText('Done')).toBeVisible()
  await expect(results).toContainText('The guest has been thanked')
  await results.getByRole('button', { name: 'Show history' }).click()
  await expect(thanks).toHaveCount(2)

  await thank.click()
  await expect(thanks).toHaveCount(3)
  await expect(results.getByText('Done')).toHaveCount(3)
  await expectAccessible(page, 'main')
})

test('an action rejected by the partner shows the reason; a form that could not be sent keeps its input', async ({
  page,
  signIn,
}) => {
  await signIn('manager')
  await open(page, /Review/)
  const results = page.getByRole('region', { name: 'Actions' })
  await page.getByRole('button', { name: 'Report it' }).click()
  const dialog = page.getByRole('dialog', { name: 'Report it' })
  await dialog.getByRole('button', { name: 'Send' }).click()
  await expect(dialog).toContainText('This field is required!')
  await dialog.getByLabel('What is wrong with it?').selectOption('It offends somebody')
  await page.route('**/doAction', route => route.fulfill({ status: 500, body: '{}' }))
  await dialog.getByRole('button', { name: 'Send' }).click()
  await page.getByRole('dialog', { name: 'Action Failure' }).getByRole('button', { name: 'OK' }).click()
  await page.unroute('**/doAction')
  await dialog.getByRole('button', { name: 'Send' }).click()
  await expect(dialog).toBeHidden()
  await expect(results.getByText('Failed')).toBeVisible()
  await expect(results).toContainText('so it stays')
})

test('the form of a partner action keeps its input while the user creates an entry for one of its fields', async ({
  page,
  signIn,
}) => {
  await page.route(/handover\.json\/\d+/, async route => {
    const response = await route.fetch()
    const body = (await response.json()) as PostAnswer
    // The app also prefetches handovers without actions.
    const report = body.handover?.actions?.find(({ action }) => action === 'report')
    report?.fields!.push({ name: 'news', type: 'post', label: 'Write news', meta: { type: 'news', quorlID: 1 } })
    await route.fulfill({ response, json: body })
  })
  await signIn('manager')
  await open(page, /Review/)
  await page.getByRole('button', { name: 'Report it' }).click()
  const dialog = page.getByRole('dialog', { name: 'Report it' })
  await dialog.getByLabel('Note').fill('Second time')
  await dialog.getByRole('button', { name: 'Write news' }).click()
  await page.getByLabel('Title').fill('Answer reviews together')
  await page.getByRole('textbox', { name: 'Text' }).fill('From now on')
  await page.getByRole('radio', { name: 'Everybody in the hotel' }).check()
  await page.getByRole('button', { name: 'Send' }).click()
  await expect(dialog.getByLabel('Note')).toHaveValue('Second time')
  await expect(dialog.getByRole('button', { name: 'Write news' })).toBeDisabled()
  await page.unrouteAll({ behavior: 'ignoreErrors' })
})

test('the checklist of a handover is shared, and the handover links to its origin and follow-ups', async ({
  page,
  browser,
  baseURL,
  signIn,
}) => {
  await signIn('housekeeping')
  await open(page, /Family Berglund/)
  const checklist = page.getByRole('region', { name: 'Checklist' })
  const isTaken = page.waitForResponse(/handover\/checklists\/respond$/)
  await checklist.getByRole('checkbox', { name: /Baby cot/ }).click()
  await isTaken
  const other = await (await browser.newContext({ baseURL, viewport: { width: 1280, height: 800 } })).newPage()
  await signIn('reception', '/', other)
  await open(other, /Family Berglund/)
  await expect(other.getByRole('checkbox', { name: /Baby cot/ })).toBeChecked()
  await expect(other.getByRole('region', { name: 'Follow-ups' })).toContainText('Two more pillows')
  await other
    .getByRole('region', { name: 'Origin' })
    .getByRole('link', { name: /Air conditioning.*Not accepted/ })
    .click()
  await expect(other).toHaveURL(/\/repair\/detail\/\d+/)
})

test('the page of a colleague opens a handover to them', async ({ page, signIn }) => {
  await signIn('manager', '/user/detail/3')
  await page.getByRole('button', { name: 'New Handover' }).click()
  await expect(page.getByRole('button', { name: /^Remove / })).toHaveAccessibleName('Remove Maya Lindholm')
})
