import type { Page } from '@playwright/test'
import { readFileSync } from 'node:fs'
import { expectAccessible } from './accessibility.ts'
import { expect, test } from './test.ts'

/** Opens the first completed occurrence of a series: long lists render their first rows only. */
async function openCompletedOccurrence(page: Page, title: string) {
  await page.goto('/#!/tasks?filter=all&state=done')
  await page.getByRole('link', { name: title }).first().click()
  return page.getByRole('region', { name: title })
}

async function selectMenuItem(page: Page, title: string, item: string) {
  await page.getByRole('region', { name: title }).getByRole('button', { name: 'More', exact: true }).click()
  await page.getByRole('menuitem', { name: item }).click()
}

test('selected occurrences of a series are deleted, first other ones, then the one that is open', async ({
  page,
  signIn,
}) => {
  await signIn('manager')
  const title = 'Cold store: temperatures'
  const entry = await openCompletedOccurrence(page, title)
  await page.getByText('Other days').click()

  const dialog = page.getByRole('dialog', { name: 'Delete individual days' })
  const open = async () => {
    await selectMenuItem(page, title, 'Delete')
    await page.getByRole('button', { name: 'Choose days' }).click()
    await dialog.getByRole('checkbox', { name: 'Finished days' }).click()
  }
  await open()
  await expectAccessible(page, '.q-dialog')
  const offered = dialog.getByRole('checkbox', { name: /\d{4}/ })
  const count = await offered.count()
  const chosen = dialog.locator('label', { hasText: /\d{4}/ }).nth(1)
  const date = /\d\d\.\d\d\.\d{4}/.exec((await chosen.textContent())!)![0]
  const day = page.getByRole('main').getByRole('link', { name: date, includeHidden: true })
  await expect(day).toHaveCount(1)
  await chosen.getByRole('checkbox').check()
  await dialog.getByRole('button', { name: 'Delete one day' }).click()
  await expect(dialog).toBeHidden()
  await expect(entry).toBeVisible()
  await expect(day).toHaveCount(0)

  await open()
  await expect(offered).toHaveCount(count - 1)
  await dialog.getByRole('checkbox', { name: 'Select all' }).click()
  await dialog.getByRole('button', { name: `Delete ${count - 1} days` }).click()
  await expect(page).toHaveURL(/#!\/tasks\?/)
  await expect(page.getByRole('link', { name: /Night round/ }).first()).toBeVisible()
  await expect(page.getByRole('link', { name: title })).toHaveCount(0)
})

test('the answers of a series are exported as a table; their statistics link to its occurrences, and export as PDF', async ({
  page,
  signIn,
}) => {
  await signIn('manager')
  const title = 'Cold store: temperatures'
  await openCompletedOccurrence(page, title)
  const saved = async (button: string) => {
    const [file] = await Promise.all([
      page.waitForEvent('download'),
      page.getByRole('dialog').getByRole('button', { name: button }).click(),
    ])
    await expect(page.getByRole('dialog')).toBeHidden()
    return { name: file.suggestedFilename(), text: readFileSync(await file.path()).toString() }
  }
  await selectMenuItem(page, title, 'Export checklist')
  await page.getByRole('radio', { name: 'CSV' }).check()
  const table = await saved('Export')
  expect(table.name).toBe('Cold store_ temperatures.csv')
  expect(table.text.match(/"Temperature of the freezer in °C","Done",-\d/g)!.length).toBeGreaterThan(3)

  await selectMenuItem(page, title, 'Checklist completion')
  const dialog = page.getByRole('dialog', { name: 'Checklist completion' })
  await expect(dialog.getByText(/^Average \d+%$/)).toBeVisible()
  await dialog.getByLabel('Group by').selectOption('Monthly')
  await dialog
    .getByRole('button', { name: /\w+ \d{4}/ })
    .first()
    .click()
  await expect(page).toHaveURL(/taskGroupID=/)
  await expect(page.getByRole('link', { name: title }).first()).toBeVisible()
  await expect(page.getByRole('link', { name: /Night round/ })).toHaveCount(0)

  await page.getByRole('link', { name: title }).first().click()
  await selectMenuItem(page, title, 'Checklist completion')
  await dialog.getByRole('button', { name: 'PDF' }).click()
  expect((await saved('Download')).text.slice(0, 4)).toBe('%PDF')
})

test('the author of a series is asked only once whether to include it in the analytics', async ({ page, signIn }) => {
  await signIn('manager')
  await openCompletedOccurrence(page, 'Count the cash')
  await expect(page).toHaveURL(/detail/)
  await page.goto(`/${new URL(page.url()).hash}?fromCreate=create`)
  const question = page.getByRole('dialog', { name: 'Include in analytics' })
  const included = page.waitForResponse(/includeInAnalytics$/)
  await question.getByRole('button', { name: 'Include', exact: true }).click()
  await included
  await expect(question).toBeHidden()
  await expect(page).not.toHaveURL(/fromCreate/)

  let sent = 0
  page.on('request', request => request.url().endsWith('includeInAnalytics') && sent++)
  // Wait until the reloaded page has requested the entry. The previous page may still have requests in progress.
  await page.reload({ waitUntil: 'commit' })
  await page.waitForResponse(/tasks2\/detail$/)
  await selectMenuItem(page, 'Count the cash', 'Include in analytics')
  await question.getByRole('button', { name: 'Include', exact: true }).click()
  await expect(question).toBeHidden()
  expect(sent).toBe(0)
})

test('a link without an occurrence opens the current one, and stays there after it was completed', async ({
  page,
  signIn,
}) => {
  await signIn('housekeeping', '/tasks')
  const title = 'Water the plants in the lobby'
  await page.getByRole('link', { name: title }).first().click()
  await expect(page).toHaveURL(/detail/)
  await page.goto(page.url().replace(/\d+$/, '0'))
  const entry = page.getByRole('region', { name: title })
  const due = await entry.getByText(/^Due:/).textContent()
  await Promise.all([
    page.waitForResponse(/tasks2\/detail$/),
    page.getByRole('button', { name: 'Done', exact: true }).click(),
  ])
  await expect(page.getByRole('button', { name: 'Reopen' })).toBeVisible()
  await expect(entry.getByText(due!)).toBeVisible()
})
