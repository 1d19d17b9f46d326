/*
 * Checks how drafts and templates are created, offered, merged into forms, searched and deleted,
 * across page loads and across two devices of the same user. Some tests first change the database
 * with `hotel.sql`, and then watch the forms react. The app uses addresses behind `#`, so going
 * from one to another doesn't load the page again; where a fresh start matters, the tests reload
 * or visit a static image in between. Checks that something is absent mostly follow a wait for
 * something that must be present, because an unloaded page would pass them, too.
 */
import type { Page, Route } from '@playwright/test'
import { expect, test } from './test.ts'

test('the menu counts drafts, including those of other devices, until they are deleted', async ({
  page,
  browser,
  hotel,
  signIn,
}) => {
  const menu = page.getByRole('navigation')
  await signIn('manager')
  await page.getByRole('button', { name: 'Menu' }).click()
  await menu.getByRole('link', { name: 'Drafts 1' }).click()
  const draft = page.getByRole('main').getByRole('link', { name: 'Summer party for the staff' })
  await expect(draft).toContainText('Seaview Hotel')

  // `browser.newPage` creates a context of its own, so this is the same user on a second device.
  const other = await browser.newPage({ baseURL: hotel.address })
  await signIn('manager', '/drafts', other)
  await other.getByRole('button', { name: 'Delete draft' }).click()
  // The exact name is needed, since "Delete" alone would also match "Delete draft".
  await other.getByRole('button', { name: 'Delete', exact: true }).click()
  await expect(other.getByText('No drafts.')).toBeVisible()

  await page.reload()
  await expect(page.getByText('No drafts.')).toBeVisible()
  await page.getByRole('button', { name: 'Menu' }).click()
  // This link proves that the menu is open. Otherwise, the missing drafts on the next line would
  // mean nothing.
  await expect(menu.getByRole('link', { name: 'Bookmarks' })).toBeVisible()
  await expect(menu.getByRole('link', { name: 'Drafts' })).toHaveCount(0)
})

test('a draft that is deleted where a form offers it disappears from the drafts, too', async ({ page, signIn }) => {
  await signIn('manager', '/news/create/1')
  await page.getByLabel('Title').fill('Pool')
  // Hiding the page stores the draft on the server.
  await page.evaluate(() => {
    // The event alone would leave `document.hidden` false. The property defined here shadows the
    // built-in getter until the page is loaded anew.
    Object.defineProperty(document, 'hidden', { value: true })
    document.dispatchEvent(new Event('visibilitychange'))
  })
  await expect(page.getByRole('banner')).toContainText('Draft saved')
  // Leaving for a static file forces the app to start again with the next address, which drops the
  // simulated hidden state and the open form.
  await page.goto('/img/logo.svg')
  const offer = page.getByRole('region', { name: 'Continue where you left off?' })
  // A form for a template doesn't offer the draft, which would replace the template.
  await page.goto('/#!/news/create/1?createTemplate=1')
  // The offer would also be hidden on a form that isn't there yet, so the form has to appear
  // first.
  await page.getByLabel('Title').waitFor()
  await expect(offer).toBeHidden()
  await page.goto('/#!/news/create/1')
  await offer.getByRole('button', { name: 'Delete draft' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await expect(offer).toBeHidden()
  await page.goto('/#!/drafts')
  // The other draft shows that the list has loaded, which gives the next check its meaning.
  await expect(page.getByRole('main')).toContainText('Summer party')
  await expect(page.getByRole('main')).not.toContainText('Pool')
})

test('the recipients of a template override those of its type and of the type selected before', async ({
  page,
  signIn,
  hotel,
}) => {
  // Stores the ID of one group as the default of a type, for example `{"group":[5]}` if the group
  // has the ID 5.
  const setDefaultRecipients = (type: string, group: string) =>
    hotel.sql(`UPDATE treeNodes SET fields = json_set(fields, '$.defaultRecipients', json_object('group', json_array(
      (SELECT ID FROM groups WHERE quorlID = 1 AND name = '${group}'))))
      WHERE tree = 'taskCategories' AND quorlID = 1 AND name = '${type}'`)
  // Two types get two different groups, so the group shown in the form tells where the recipients
  // came from.
  setDefaultRecipients('General', 'Reception')
  setDefaultRecipients('Groups', 'Housekeeping')
  await signIn('manager', '/tasks/create/1')
  const remove = (group: string) => page.getByRole('button', { name: `Remove ${group}` })
  await expect(remove('Reception')).toBeVisible()
  await page.getByRole('button', { name: 'All', exact: true }).click()
  await page.getByRole('dialog').getByText('Coach group arrives').click()
  // The template collapses the sections.
  await expect(page.getByText('Key cards made')).toBeVisible()
  // The recipients can only be checked after their section has been opened again.
  await page.getByText('Who, when, how urgent').click()
  await expect(remove('Reception')).toBeVisible()
  // Housekeeping is the default of the type "Groups", and must not displace or join the recipients
  // of the template.
  await expect(remove('Housekeeping')).toBeHidden()

  // A template without recipients gets those of the type that the user selects.
  hotel.sql(`UPDATE taskVersions SET options = json_set(options, '$.recipients', json('{"user":[],"group":[]}'))
    WHERE title = 'Open the pool'`)
  // The form has to load the changed template, as the page still holds the earlier version.
  await page.reload()
  // The helper isn't limited to recipients: here it removes the selected type, to make way for
  // another one.
  await remove('General').click()
  await page.getByRole('button', { name: 'Type', exact: true }).click()
  await page.getByRole('dialog').getByRole('combobox').fill('Groups')
  await page.getByRole('option', { name: 'Groups' }).click()
  await page.getByRole('button', { name: 'Open the pool' }).click()
  await expect(page.getByText('Switch on the pump')).toBeVisible()
  // The sections are collapsed, so the recipients are read from the summary, which starts with
  // them. The group of the selected type has filled the gap.
  await expect(page.getByText(/^Housekeeping · /)).toBeVisible()
})

test('a template does not overwrite the input of a reopened draft, but that of another template', async ({
  page,
  signIn,
}) => {
  await signIn('manager', '/tasks/create/1')
  await page.getByRole('button', { name: 'Open the pool' }).click()
  // The template collapses the sections.
  await page.getByText('What and where').click()
  await page.getByLabel('Title').fill('Open both pools')
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Save draft' }).click()
  // The form must be closed before the test moves on, or the draft might not be saved yet.
  await expect(page.getByRole('heading', { name: 'New task' })).toBeHidden()

  await page.goto('/#!/drafts')
  await page.getByRole('link', { name: 'Open both pools' }).click()
  await page.getByRole('group', { name: 'Template' }).getByRole('button', { name: 'Other' }).click()
  await page.getByRole('dialog').getByText('Coach group arrives').click()
  await expect(page.getByText('Key cards made')).toBeVisible()
  // The steps of the first template were saved with the draft, but count as template content, so
  // the second template replaces them.
  await expect(page.getByText('Switch on the pump')).toBeHidden()
  // The title was typed by the user, and therefore outlives the change of the template.
  await expect(page.getByText(/^Open both pools · /)).toBeVisible()

  // The same with the draft on this device.
  await page.reload()
  await page.getByRole('button', { name: 'Continue' }).click()
  await expect(page.getByText('Key cards made')).toBeVisible()
  await page.getByRole('group', { name: 'Template' }).getByRole('button', { name: 'Other' }).click()
  // The templates are swapped in the opposite direction this time, so the two checks of the steps
  // are reversed as well.
  await page.getByRole('dialog').getByText('Open the pool').click()
  await expect(page.getByText('Switch on the pump')).toBeVisible()
  await expect(page.getByText('Key cards made')).toBeHidden()
  await expect(page.getByText(/^Open both pools · /)).toBeVisible()
})

test('a template without a location keeps the one that the form was opened with', async ({ page, signIn }) => {
  await signIn('manager', '/tasks/create/1?locName=Roof')
  await page.getByRole('button', { name: 'Prepare a wedding' }).click()
  // The summary joins title and location: the title comes from the template, the location still
  // from `locName` in the address.
  await expect(page.getByText('Prepare a wedding · Roof')).toBeVisible()
})

test('templates are searched by text, type and category, and deleted', async ({ page, signIn }) => {
  await signIn('manager', '/tasks')
  const dialog = page.getByRole('dialog', { name: 'Manage templates' })
  // An array given to `toHaveText` must match all titles in number and order, so the checks below
  // also fail on a surplus template.
  const titles = dialog.locator('strong')
  const open = async () => {
    await page.getByRole('button', { name: 'More', exact: true }).click()
    await page.getByRole('menuitem', { name: 'Manage templates' }).click()
  }
  await open()
  await expect(titles).toHaveText(['Coach group arrives', 'Open the pool', 'Prepare a wedding'])
  // Neither part occurs in the title "Open the pool", so the search must look at other text of the
  // template, too, and accept incomplete words.
  await dialog.getByLabel('Search').fill('guest morn')
  await expect(titles).toHaveText(['Open the pool'])
  // The text is cleared so that only the category narrows the list.
  await dialog.getByLabel('Search').fill('')
  await dialog.getByRole('button', { name: 'Category' }).click()
  await page.getByRole('treeitem', { name: 'Events' }).click()
  await expect(titles).toHaveText(['Prepare a wedding'])

  await dialog.getByRole('button', { name: 'Delete Prepare a wedding' }).click()
  // The confirmation is looked up on the whole page; the exact name keeps the delete buttons of
  // the single templates out.
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  // The category is still selected, and its only template has just been deleted.
  await expect(dialog.getByText('No matching templates.')).toBeVisible()
  await dialog.getByRole('radio', { name: 'Inspection' }).check()
  await expect(titles).toHaveText(['Inspect the fire doors'])
  await dialog.getByRole('radio', { name: 'Task' }).check()
  // Both tasks are back although nobody cleared the category, so switching the type has reset it.
  await expect(titles).toHaveText(['Coach group arrives', 'Open the pool'])
})

test('editing a template shows when its entries are due', async ({ page, signIn }) => {
  await signIn('manager', '/tasks/create/1?editTemplateID=1')
  await page.getByText('Who, when, how urgent').click()
  // The form was opened with nothing but an ID, so time and repetition must come from the stored
  // template.
  await expect(page.getByLabel('Time', { exact: true })).toHaveValue('06:30')
  await expect(page.getByRole('switch', { name: 'Repeat' })).toBeChecked()
})

test('saving a task as a template does not count as a change of the task', async ({ page, signIn }) => {
  await signIn('manager', '/tasks')
  const title = 'Coach group from Bergen arrives'
  await page.getByRole('main').getByRole('link', { name: title }).click()
  // The list has a menu with this name, too: use the one of this entry.
  await page.getByRole('region', { name: title }).getByRole('button', { name: 'More', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Edit' }).click()
  await page.getByRole('button', { name: 'Save as template' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Save' }).click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await page.getByRole('button', { name: 'Back' }).click()
  // The form closes without asking about a draft. A form that considered itself changed would stay
  // open behind that question.
  await expect(page.getByRole('heading', { name: 'Edit task' })).toBeHidden()
})

test('a template for selected users keeps its settings after a failed save, and is hidden from others', async ({
  page,
  browser,
  baseURL,
  signIn,
}) => {
  await signIn('manager', '/tasks/create/1')
  await page.getByLabel('Title').fill('Close the bar')
  await page.getByRole('button', { name: 'Save as template' }).click()
  const dialog = page.getByRole('dialog', { name: 'Save as template' })
  // The dialog takes over the title from the form.
  await expect(dialog.getByLabel('Title')).toHaveValue('Close the bar')
  await dialog.getByRole('radio', { name: 'Only some' }).check()
  await dialog.getByRole('button', { name: 'People and groups who can use it' }).click()
  const people = page.getByRole('dialog', { name: 'Find recipients' })
  await people.getByLabel('Search').fill('maya')
  await people.getByRole('option', { name: /^Maya/ }).click()
  await people.getByRole('button', { name: 'Select' }).click()

  // Only the first save is answered with an error; `times: 1` lets the second one reach the
  // server.
  await page.route('**/templates/editTemplate_task', route => route.fulfill({ status: 500, body: '{}' }), { times: 1 })
  await dialog.getByRole('button', { name: 'Save' }).click()
  await page.getByRole('dialog', { name: 'Action Failure' }).getByRole('button', { name: 'OK' }).click()
  // The dialog must still be there after the error, with the selected person in it, so that saving
  // can simply be repeated.
  await expect(dialog.getByRole('button', { name: 'Remove Maya Lindholm' })).toBeVisible()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByRole('group', { name: 'Template', exact: true })).toContainText('Close the bar')

  const other = await (await browser.newContext({ baseURL })).newPage()
  await signIn('technician', '/tasks/create/1', other)
  await other.getByRole('button', { name: 'All', exact: true }).click()
  // The full list is compared, so "Close the bar" would make this fail as a fourth title.
  await expect(other.locator('strong')).toHaveText(['Coach group arrives', 'Open the pool', 'Prepare a wedding'])
})

test('a draft stored on a device opens offline, whatever happens to the draft on another device', async ({
  page,
  browser,
  hotel,
  signIn,
}) => {
  // The existing draft is removed, so the drafts counted further down are those made by this test.
  hotel.sql('DELETE FROM templates WHERE isDraft = 1')
  const other = await browser.newPage({ baseURL: hotel.address })
  await signIn('manager')
  await signIn('manager', '/', other)
  const title = (at: Page) => at.getByLabel('Title')
  const open = async (at: Page, name: string) => {
    // The detour makes the app start afresh, so the draft is read from storage or from the server
    // and not from an open form.
    await at.goto('/img/logo.svg')
    await at.goto('/#!/drafts')
    await at.getByRole('main').getByRole('link', { name }).click()
    await expect(title(at)).toHaveValue(name)
  }
  // Returns right after the click; callers wait for the title field to vanish before they go on.
  const saveDraft = async (at: Page) => {
    await at.getByRole('button', { name: 'Back' }).click()
    await at.getByRole('button', { name: 'Save draft' }).click()
  }
  const type = async (at: Page, words: string) => {
    await title(at).fill(words)
    // Leaving the page sooner could lose the words, as `open` abandons the form without saving.
    // They are passed as an argument because the function runs in the browser.
    await at.waitForFunction(words => JSON.stringify(localStorage).includes(words), words)
  }

  await page.goto('/#!/news/create/1')
  await title(page).fill('Pool')
  await saveDraft(page)
  await expect(title(page)).toHaveCount(0)
  await open(page, 'Pool')
  // These words are only on this device so far; the server still has the draft as "Pool".
  await type(page, 'Pool is warm')

  // Both devices edit the same draft: both versions are kept.
  await open(other, 'Pool')
  await type(other, 'Pool is closed')
  await saveDraft(other)
  await expect(title(other)).toHaveCount(0)
  // Only fetch requests fail, so the page and its scripts still load while the app gets no data.
  // Going fully offline could keep the page itself from loading.
  const blockRequests = (route: Route) =>
    route.request().resourceType() === 'fetch' ? route.abort() : route.continue()
  await page.route('**/*', blockRequests)
  await open(page, 'Pool is warm')
  // `unroute` needs the same function that was registered, which is why the handler has a name.
  await page.unroute('**/*', blockRequests)
  await saveDraft(page)
  await expect(title(page)).toHaveCount(0)
  // Neither version has overwritten the other: there are now two drafts, and each device can open
  // its own.
  await open(other, 'Pool is closed')
  await open(page, 'Pool is warm')

  // The draft is deleted on the other device, but this user saves it again.
  await type(page, 'Pool is hot')
  await other.goto('/img/logo.svg')
  await other.goto('/#!/drafts')
  const deleted = other.getByRole('button', { name: 'Delete draft' })
  // `count` is the number of drafts left after each deletion: 1, then 0. Waiting for it keeps the
  // next click from hitting a row that is about to vanish.
  for (let count = 1; count >= 0; count--) {
    await deleted.first().click()
    await other.getByRole('button', { name: 'Delete', exact: true }).click()
    await expect(deleted).toHaveCount(count)
  }
  // The server no longer has this draft, so it is opened from the copy on this device.
  await open(page, 'Pool is hot')
  await saveDraft(page)
  const question = page.getByRole('dialog', { name: 'This draft was sent or deleted on another device.' })
  // Confirming stores the draft again, which the last line verifies by opening it after a fresh
  // start.
  await question.getByRole('button', { name: 'Save draft' }).click()
  await expect(title(page)).toHaveCount(0)
  await open(page, 'Pool is hot')
})
