/*
 * Plays through the task and repair flows of the app in a real browser, often with a second user
 * whose page has a session of its own. The tests sign in with a role and a start address, act
 * through accessible names, and check what the user sees. Several of them disturb the network on
 * purpose, by going offline or by losing or withholding responses, and reload or close the page to
 * find out what was really stored. They rely on existing entries such as "Tap drips", and on
 * waiting for one step to settle before the next begins.
 */
import type { Browser } from '@playwright/test'
import { readFileSync } from 'node:fs'
import { expectAccessible } from './accessibility.ts'
import { photo } from './photo.ts'
import { expect, test } from './test.ts'

/** Opens a browser for another user, with the size of a phone. */
async function openPhone(browser: Browser, baseURL: string | undefined) {
  // A separate context has its own cookies and local storage, so signing in there doesn't replace
  // the session of the first user.
  const context = await browser.newContext({ baseURL, viewport: { width: 390, height: 780 } })
  return context.newPage()
}

/** Simulates that the phone was taken out of the pocket: the app then refreshes its data. */
const resumeApp = () => {
  // These lines run inside the page through `page.evaluate`, so they can use browser globals but
  // nothing from this module.
  document.dispatchEvent(new Event('pause'))
  document.dispatchEvent(new Event('resume'))
}

test('a repair is completed from the list; a second user who is too late gets an error, and then the current state', async ({
  page,
  browser,
  baseURL,
  signIn,
}) => {
  await signIn('technician', '/repair')
  const row = page.getByRole('article').filter({ hasText: 'Pool lamp is out' })
  // The technician's list must be loaded before the manager acts: only then is its row out of date
  // when it is clicked later.
  await expect(row).toBeVisible()

  const other = await openPhone(browser, baseURL)
  // The third argument makes `signIn` use that page instead of the `page` of the test.
  await signIn('manager', '/repair', other)
  const sameRow = other.getByRole('article').filter({ hasText: 'Pool lamp is out' })
  // The row shows the new state before the server has responded.
  const confirmed = other.waitForResponse('**/tasks2/doAction')
  // The wait for the response was set up before this click, because a fast response would
  // otherwise be missed.
  await sameRow.getByRole('button').click()
  await expect(sameRow.getByRole('link').getByText('Done', { exact: true })).toBeVisible()
  // Without this wait, the technician's click could reach the server first, and no error would
  // appear.
  await confirmed

  await row.getByRole('button', { name: /^Done/ }).click()
  const errorDialog = page.getByRole('dialog', { name: 'Action Failure' })
  await expect(errorDialog).toContainText('Maybe someone already did it')
  await errorDialog.getByRole('button', { name: 'OK' }).click()
  // Once the error is closed, the list catches up with the server, and the completed repair is
  // gone.
  await expect(row).toHaveCount(0)
})

test('"Done for all" and "Give back" ask for confirmation', async ({ page, browser, baseURL, signIn }) => {
  await signIn('manager', '/repair')
  await page.getByRole('button', { name: 'Done for all: Lift stops' }).click()
  const question = page.getByRole('dialog', { name: 'Done for all' })
  await expect(question).toContainText('2 people who have not done it yet')
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(question).toBeHidden()

  const other = await openPhone(browser, baseURL)
  await signIn('technician', '/repair', other)
  await other.getByRole('link', { name: /Air conditioning is loud/ }).click()
  const giveBack = other.getByRole('button', { name: 'Give back' })
  await giveBack.click()
  // Declining must leave the button usable, so the same question is opened a second time and then
  // accepted.
  await other.getByRole('button', { name: 'Keep' }).click()
  await giveBack.click()
  // The page and the dialog both have a button with this name, so the search is limited to the
  // dialog.
  await other.getByRole('dialog').getByRole('button', { name: 'Give back' }).click()
  await expect(giveBack).toBeHidden()

  await page.reload()
  // The reload shows the stored state: cancelling the question must not have completed the task
  // for anyone.
  await expect(page.getByRole('article').filter({ hasText: 'Lift stops' })).toContainText('In progress')
})

test('a result is submitted once despite double taps, and survives a reload', async ({ page, signIn }) => {
  let sent = 0
  // The listener is registered before signing in, so it sees the requests from the start. `&&`
  // increases the counter only if the address ends with this path.
  page.on('request', request => request.url().endsWith('tasks2/doAction') && sent++)
  await signIn('reception', '/tasks')
  // Several occurrences of the series match, and Playwright refuses to click an ambiguous locator,
  // so one has to be picked.
  await page
    .getByRole('link', { name: /Count the cash/ })
    .last()
    .click()
  await page.getByRole('button', { name: 'Submit result', exact: true }).click()
  const dialog = page.getByRole('dialog', { name: 'Submit result' })
  // This refused attempt must not send anything either: the final count of 1 leaves room only for
  // the later, successful save.
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog).toContainText('This field is required!')
  await dialog.getByRole('textbox', { name: 'Result' }).fill('412.50 in the safe')
  // Phones may kill the app while the camera is open.
  await page.reload()
  await page.getByRole('button', { name: 'Submit result', exact: true }).click()
  await expect(dialog.getByRole('textbox', { name: 'Result' })).toHaveText('412.50 in the safe')
  await dialog.getByRole('button', { name: 'Save' }).dblclick()
  await expect(dialog).toBeHidden()
  // After another reload, the result can no longer come from the memory of the page.
  await page.reload()
  await expect(page.getByText('412.50 in the safe')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Reopen' })).toBeVisible()
  // Counting at the very end also catches a duplicate that is sent late, for example after the
  // reload.
  expect(sent).toBe(1)
})

test('the text of a result survives if the phone kills the app during the upload of its picture', async ({
  page,
  signIn,
}) => {
  await signIn('reception', '/tasks')
  await page
    .getByRole('link', { name: /Count the cash/ })
    .last()
    .click()
  const submit = page.getByRole('button', { name: 'Submit result', exact: true })
  await submit.click()
  const dialog = page.getByRole('dialog', { name: 'Submit result' })
  const words = dialog.getByRole('textbox', { name: 'Result' })
  await words.fill('412.50 in the safe')
  // The response to the first upload gets lost, and the request to remove that upload gets no response, either.
  await page.route('**/attachement/add', async route => (await route.fetch(), await route.abort()), { times: 1 })
  // The route above passes the first upload on to the server and then drops the response; `times:
  // 1` lets later attempts through. This handler does nothing at all, which leaves each removal
  // request pending.
  await page.route('**/attachement/remove', () => undefined)
  // The wait must begin before the click that opens the file chooser, and is awaited only
  // afterwards.
  const chooser = page.waitForEvent('filechooser')
  await dialog.getByRole('button', { name: 'Add file' }).click()
  await (await chooser).setFiles(await photo('safe.jpg', 'grey'))
  // The app also repeats the upload by itself, as soon as the server responds to anything.
  await expect(async () => {
    const retryButton = dialog.getByRole('button', { name: 'Try again' })
    // `isVisible` doesn't wait, and the button can vanish before the click if the app retries
    // first. The short timeout then fails just this round, and `toPass` starts another.
    if (await retryButton.isVisible()) await retryButton.click({ timeout: 1000 })
    await expect(dialog.getByRole('button', { name: 'Crop image' })).toBeVisible({ timeout: 1000 })
  }).toPass()
  const removeRequest = page.waitForRequest('**/attachement/remove')
  await dialog.getByRole('button', { name: 'Save' }).click()
  // From here on the removal is pending, so the reload below interrupts the app in the middle of
  // its work.
  await removeRequest
  // Only the event is simulated; `document.hidden` keeps its value.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await page.reload()
  await submit.click()
  await expect(words).toHaveText('412.50 in the safe')
})

test('a task that was accepted offline stays accepted, even while it cannot be loaded again', async ({
  page,
  context,
  signIn,
}) => {
  await signIn('technician', '/repair')
  await page.getByRole('link', { name: /Air conditioning is loud/ }).click()
  // The task list has a button with this name, too: match the exact name.
  const accept = page.getByRole('button', { name: 'Accept', exact: true })
  // The details must have arrived before the next line blocks them, or the button would never
  // appear.
  await accept.waitFor()
  // Requests for the details now stay unanswered, even after the connection is back. The state
  // checked at the end therefore can't come from loading the task again.
  await page.route('**/tasks2/detail', () => undefined)
  await context.setOffline(true)
  await accept.click()
  const pendingNotice = page.getByText('Will be sent as soon as you’re back online')
  await expect(pendingNotice).toBeVisible()
  await context.setOffline(false)
  await expect(pendingNotice).toBeHidden()
  await expect(page.getByRole('button', { name: 'Begin' })).toBeVisible()
})

test('filters are part of the address, and the back button returns to the same row', async ({ page, signIn }) => {
  await signIn('technician', '/tasks')
  await page.getByRole('button', { name: 'Filter' }).click()
  await page.getByRole('radio', { name: 'All' }).check()
  await page.getByLabel('Filter task type').selectOption({ label: 'Walkthroughs' })
  await page.getByRole('button', { name: 'Show list' }).click()
  // The chosen label "Walkthroughs" appears in the address as `type=WALK`, and the pattern also
  // expects the filter before the type.
  await expect(page).toHaveURL(/filter=all&type=WALK/)
  await expect(page.getByRole('link', { name: /Cold store/ })).toHaveCount(0)

  await expectAccessible(page, '.list')
  const last = page.getByRole('link', { name: /Night round/ }).last()
  await last.click()
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(page).toHaveURL(/filter=all&type=WALK/)
  // The click had scrolled to this row. Finding it in the viewport again means that the list
  // didn't merely restart at its top.
  await expect(last).toBeInViewport()
})

test('changes of other users appear without a reload, and typed text stays', async ({
  page,
  browser,
  baseURL,
  signIn,
}) => {
  await signIn('reception', '/repair')
  await page.getByRole('link', { name: /Tap drips/ }).click()
  const comment = page.getByRole('textbox', { name: /Comment/ })
  // The sentence is left unfinished and is never sent, so it exists only in the text field when
  // the refresh comes.
  await comment.fill('The guest is')

  await expectAccessible(page, '.page-column')

  const technician = await openPhone(browser, baseURL)
  await signIn('technician', '/repair', technician)
  await technician.getByRole('link', { name: /Tap drips/ }).click()
  await technician.getByRole('button', { name: 'Begin', exact: true }).click()
  await expect(technician.getByRole('region', { name: 'Tap drips' })).toContainText('In progress')

  await expect(async () => {
    // The refresh is repeated in each round, because the technician's page may show the new state
    // before the server has it, and a single refresh could come too early.
    await page.evaluate(resumeApp)
    await expect(page.getByRole('region', { name: 'Tap drips' })).toContainText('In progress', { timeout: 1000 })
  }).toPass()
  await expect(comment).toHaveText('The guest is')
})

test('offline: a cached entry can be opened, and its completion is sent after the next start', async ({
  page,
  context,
  signIn,
}) => {
  await signIn('technician', '/repair')
  // The entry hasn't been opened yet, so its details must reach the local storage in the
  // background. Going offline sooner would leave nothing to open.
  await page.waitForFunction(() =>
    Object.entries(localStorage).some(([key, text]) => key.includes('tasks2/detail') && text.includes('Pool lamp')),
  )
  await context.setOffline(true)
  await page.getByRole('link', { name: /Pool lamp/ }).click()
  const done = page.getByRole('button', { name: 'Done', exact: true })
  await done.click()
  await expect(page.getByText('Will be sent as soon as you’re back online')).toBeVisible()
  await expect(done).toBeHidden()
  const address = page.url()
  // The page is closed while still offline, so it has no chance to send the completion itself.
  // Only what it stored can do that later.
  await page.close()

  await context.setOffline(false)
  // A new page in the same context shares the local storage of the closed one.
  const reopenedPage = await context.newPage()
  await reopenedPage.goto(address)
  await expect(reopenedPage.getByRole('button', { name: 'Reopen' })).toBeVisible()
})

test('one occurrence of a series is deleted, then all later ones; a bookmark survives a reload', async ({
  page,
  signIn,
}) => {
  await signIn('manager', '/tasks')
  const days = page.getByRole('link', { name: /Count the cash/ })
  // Deletes the first remaining occurrence; the name of the button decides whether the later ones
  // go, too.
  const remove = async (button: string) => {
    await days.first().click()
    // The list has a button with this name, too: use the one of this entry.
    const entry = page.getByRole('region', { name: 'Count the cash' })
    await entry.getByRole('button', { name: 'More', exact: true }).click()
    await page.getByRole('menuitem', { name: 'Delete' }).click()
    await page.getByRole('dialog').getByRole('button', { name: button, exact: true }).click()
  }
  await expect(days.first()).toContainText(/[45] days overdue/)
  await remove('Delete only this one')
  // The first row jumps from 4 or 5 days overdue to 1 or 2: the oldest occurrence is gone, but the
  // next one is still there.
  await expect(days.first()).toContainText(/Overdue: Yesterday|(One day|2 days) overdue/)
  await remove('Delete this and all later ones')
  // Waiting for another series proves that the list is loaded; an empty page would also have a
  // count of 0.
  await expect(page.getByRole('link', { name: /Night round/ }).first()).toBeVisible()
  await expect(days).toHaveCount(0)

  await page.getByRole('link', { name: /Larsen wedding/ }).click()
  await page.getByRole('button', { name: 'Bookmark' }).click()
  await expect(page.getByRole('button', { name: 'Bookmark' })).toHaveAttribute('aria-pressed', 'true')
  await page.reload()
  await expect(page.getByRole('button', { name: 'Bookmark' })).toHaveAttribute('aria-pressed', 'true')
})

test('a list is exported as a table and as a PDF', async ({ page, signIn }) => {
  await signIn('manager', '/repair')
  const save = async (action: string, button: string) => {
    await page.getByRole('button', { name: 'More', exact: true }).click()
    await page.getByRole('menuitem', { name: action }).click()
    if (action === 'Export') await page.getByRole('radio', { name: 'CSV' }).check()
    // Both promises start together, so the download can't begin before something waits for it.
    const [file] = await Promise.all([
      page.waitForEvent('download'),
      page.getByRole('dialog').getByRole('button', { name: button }).click(),
    ])
    // `path()` resolves only when the download has finished, so the file is complete when it is
    // read.
    return readFileSync(await file.path())
  }
  expect((await save('PDF', 'Download')).subarray(0, 4).toString()).toBe('%PDF')
  await expect(page.getByRole('dialog')).toBeHidden()
  // The CSV file must begin with a byte order mark. The `s` flag lets the dot match line breaks,
  // so the repair may be in any row after the header.
  expect((await save('Export', 'Export')).toString()).toMatch(/^\uFEFF"No\.".*\n.*Tap drips/s)

  // The second click of a double click doesn't hit what was below the dialog.
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).dblclick()
  await expect(page.getByRole('dialog')).toBeHidden()
  // A click that fell through to a row would have opened its details and lengthened the address,
  // which the `$` rules out.
  await expect(page).toHaveURL(/#!\/repair$/)
})

test('parking a repair that another user has just parked shows the reason', async ({ page, hotel, signIn }) => {
  await signIn('technician', '/repair')
  await page
    .getByRole('link', { name: /Tap drips/ })
    .first()
    .click()
  await expect(page.getByRole('region', { name: 'Checklist' })).toBeVisible()
  // An address with `detail/17` yields "17"; the empty first position skips the whole match.
  // Without a match, the destructuring throws and the test fails here.
  const [, taskID] = /detail\/(\d+)/.exec(page.url())!
  // The change goes straight to the database, so the open page still believes that the repair
  // isn't parked.
  hotel.sql(
    `UPDATE taskDays SET secondaryState = 'spareParts', parkingReason = '<p>It comes on Monday</p>' WHERE taskID = ${taskID}`,
  )
  await page.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Park repair' }).click()
  const dialog = page.getByRole('dialog', { name: 'Park repair' })
  // The reason was never on this page before, so the dialog must have picked up the current state.
  await expect(dialog.getByText('It comes on Monday')).toBeVisible()
  await dialog.getByRole('button', { name: 'Resume' }).click()
  await expect(dialog).toBeHidden()
})
