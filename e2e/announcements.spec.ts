import { expect, test } from './test.ts'

test('a post with its own picture is shown on the home page, and links to the post', async ({ page, signIn }) => {
  await signIn('manager', '/news')
  await page.getByRole('link', { name: /House rules for the staff car park/ }).click()
  await page.getByRole('article').getByRole('button', { name: 'More', exact: true }).first().click()
  await page.getByRole('menuitem', { name: 'Show on home page' }).click()
  const form = page.getByRole('dialog', { name: 'Show on home page' })
  await form.getByRole('radio', { name: 'Upload image' }).check()
  await form.getByRole('button', { name: 'Save' }).click()
  await expect(form.getByText('Please choose a picture first.')).toBeVisible()
  const chooser = page.waitForEvent('filechooser')
  await form.getByRole('button', { name: 'Upload', exact: true }).click()
  const picture =
    'iVBORw0KGgoAAAANSUhEUgAAAAIAAAACCAIAAAD91JpzAAAAFklEQVR4nGP8z8DAwMDAxMDAwMDAAAANHQEDasKb6QAAAABJRU5ErkJggg=='
  await (await chooser).setFiles({ name: 'cars.png', mimeType: 'image/png', buffer: Buffer.from(picture, 'base64') })
  await expect(form.getByText('Landscape pictures')).toBeVisible()
  await form.getByRole('button', { name: 'Save' }).click()
  await expect(form).toBeHidden()

  await page.goto('/#!/home')
  await page.reload()
  await page
    .getByRole('region', { name: 'Announcements' })
    .getByRole('button', { name: /House rules/ })
    .click()
  await expect(page.getByRole('heading', { name: 'House rules for the staff car park' })).toBeVisible()
})
