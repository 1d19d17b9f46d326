import { photo } from './photo.ts'
import { expect, test } from './test.ts'

test('a moment survives a reload and a failed request, is shared, and gets a reaction and a comment', async ({
  page,
  signIn,
}) => {
  await signIn('housekeeping', '/home?type=Moments')
  await page.getByRole('button', { name: 'Share a moment' }).click()
  await page.getByRole('textbox', { name: 'What do you want to share?' }).fill('Snow on the terrace #winter')
  await page.keyboard.press('End')
  await page.keyboard.type(' http://127.0.0.1:9/snow now', { delay: 20 })
  await expect(page.getByRole('button', { name: 'Remove 127.0.0.1' })).toBeVisible()
  // Phones may kill an app without warning: reload the page as soon as the draft is stored.
  await page.waitForFunction(() => Object.values(localStorage).some(text => /"uploaded":.*127/.test(text)))
  await page.reload()
  await expect(page.getByRole('textbox', { name: 'What do you want to share?' })).toContainText('/snow now')
  await expect(page.getByRole('button', { name: 'Remove 127.0.0.1' })).toBeVisible()
  await page.route('**/moments/save', route => route.fulfill({ status: 500, body: '{}' }), { times: 1 })
  await page.getByRole('button', { name: 'Share', exact: true }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  await page.getByRole('button', { name: 'Share', exact: true }).click()

  const moment = page.getByRole('article').filter({ hasText: 'Snow on the terrace' })
  await expect(moment.getByText('#winter')).toBeVisible()
  await expect(moment.getByRole('button', { name: /127/ })).toHaveText(/:9\/snow$/)
  await moment.getByRole('button', { name: 'React' }).click()
  await page.getByRole('group', { name: 'React' }).getByRole('button', { name: 'Love' }).click()
  await moment.getByRole('button', { name: 'Comment', exact: true }).click()
  await moment.getByRole('textbox', { name: 'Write comment...' }).fill('Boots on!')
  await moment.getByRole('button', { name: 'Comment', exact: true }).last().click()
  await expect(moment.getByRole('button', { name: 'One comment' })).toBeVisible()
  await page.reload()
  await expect(moment.getByRole('button', { name: 'One comment' })).toBeVisible()
  await expect(moment.getByRole('button', { name: 'Love' }).first()).toBeVisible()
})

test('a photo that was not uploaded yet survives a restart of the app', async ({ page, signIn }) => {
  await signIn('housekeeping', '/moments')
  await page.route('**/moments/attachement/*', route => route.abort())
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Choose a picture' }).click()
  await (await chooser).setFiles(await photo('cake.jpg', 'brown'))
  await page.waitForFunction(() => Object.values(localStorage).some(text => text.includes('cake.jpg')))
  await page.unroute('**/moments/attachement/*')
  await page.reload()
  await expect(page.getByRole('button', { name: 'Remove cake.jpg' })).toBeVisible()
})

test('a restored edit does not silently overwrite what a colleague has changed meanwhile', async ({
  page,
  hotel,
  signIn,
}) => {
  await signIn('technician', '/moments')
  await page.getByRole('article').filter({ hasText: 'Lift 2 runs again' }).getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Edit' }).click()
  await page.getByRole('textbox', { name: 'What do you want to share?' }).fill('Lift 2 is silent')
  await page.waitForFunction(() => JSON.stringify(localStorage).includes('Lift 2 is silent'))
  hotel.sql(`INSERT INTO entryEdits (kind, entryID, dayID, userID, requestKey)
    SELECT 'moment', ID, -1, 1, '' FROM moments WHERE text LIKE '%Lift 2%'`)
  await page.reload()
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await expect(page.getByRole('dialog')).toContainText('Grace Adeyemi also changed this')
})
