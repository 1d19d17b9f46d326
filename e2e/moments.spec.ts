import { expect, test } from './test.ts'

test('a moment is shared, survives a refusal, and gets a reaction and a comment', async ({ page, signIn }) => {
  await signIn('housekeeping')
  await page.goto('/#!/home?type=Moments')
  await page.getByRole('button', { name: 'Share a moment' }).click()
  await page.getByRole('textbox', { name: 'What do you want to share?' }).fill('Snow on the terrace #winter')
  await page.route('**/moments/save', route => route.fulfill({ status: 500, body: '{}' }), { times: 1 })
  await page.getByRole('button', { name: 'Share', exact: true }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  await page.getByRole('button', { name: 'Share', exact: true }).click()

  const moment = page.getByRole('article').filter({ hasText: 'Snow on the terrace' })
  await expect(moment.getByText('#winter')).toBeVisible()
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
