import { expectAccessible } from './accessibility.ts'
import { expect, registerServiceWorker, withServiceWorker, test } from './test.ts'

test(
  'the month view leaves out hidden calendars, also after a reload and offline',
  withServiceWorker,
  async ({ page, context, signIn }) => {
    await signIn('reception', '/calendar')
    const today = page.getByRole('gridcell', { selected: true })
    const rows = page.getByRole('main').getByRole('link')
    const dinner = rows.filter({ hasText: 'Rotary Club dinner' })
    await expect(dinner).toContainText('Weddings and functions')
    await expect(today.getByRole('button', { name: /appointment/ })).toBeVisible()
    // The URL contains no date, so that the calendar moves on to the new day at midnight.
    await expect(page).toHaveURL(/\?view=month$/)
    await expectAccessible(page)

    await page.getByRole('button', { name: 'Filter' }).click()
    await page.getByRole('checkbox', { name: 'Weddings and functions' }).click()
    await page.getByRole('button', { name: 'Show list' }).click()
    await expect(dinner).toHaveCount(0)
    await page.reload()
    await expect(today).toBeVisible()
    await expect(page.getByText(/Calendars: \d+ of \d+/)).toBeVisible()
    await expect(dinner).toHaveCount(0)

    // Months that were opened before are available offline, and the back button returns to them.
    const shown = page.getByRole('grid')
    const month = await shown.getAttribute('aria-label')
    await page.getByRole('tab').nth(3).click()
    await expect(shown).not.toHaveAccessibleName(month!)
    await registerServiceWorker(page)
    await context.setOffline(true)
    await page.goBack()
    await expect(shown).toHaveAccessibleName(month!)
    await page.getByRole('button', { name: 'Filter' }).click()
    await page.getByRole('button', { name: 'Reset' }).click()
    await page.getByRole('button', { name: 'Show list' }).click()
    await expect(dinner).toBeVisible()
    await dinner.click()
    await expect(page.getByRole('heading', { name: 'Rotary Club dinner' })).toBeVisible()
  },
)

test('after a restart the calendar shows what was selected last, even if there is a default filter', async ({
  page,
  signIn,
}) => {
  await signIn('reception', '/calendar')
  await page.getByRole('button', { name: 'Filter' }).click()
  await page.getByRole('checkbox', { name: 'Weddings and functions' }).click()
  await page.getByLabel('Save these filters as').fill('No weddings')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByRole('button', { name: 'Open the list with this filter' }).click()
  await expect(page.getByRole('button', { name: 'Open the list with this filter', pressed: true })).toBeVisible()
  await page.getByRole('button', { name: 'Reset' }).click()
  await page.getByRole('button', { name: 'Show list' }).click()
  await expect(page.getByText('All calendars')).toBeVisible()

  await page.reload()
  await expect(page.getByText('All calendars')).toBeVisible()
})

test('an invited user finds an appointment with the search, accepts it, and then declines', async ({
  page,
  signIn,
}) => {
  await signIn('reception', '/calendar')
  await page.getByRole('grid').waitFor()
  await page.getByRole('banner').getByRole('button', { name: 'Search' }).click()
  await page.getByRole('searchbox').fill('linen')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('link', { name: /linen count/ })).toBeVisible()
  await page.getByRole('button', { name: 'Back to the calendar' }).click()

  // Open a Monday, since there is no briefing at the weekend.
  await page
    .getByRole('button', { name: /, Monday/ })
    .last()
    .click()
  await page
    .getByRole('link', { name: /Morning briefing/ })
    .first()
    .click()
  const answer = (name: string) => page.getByRole('group', { name: 'Are you coming?' }).getByRole('button', { name })
  await answer('Accept').click()
  await expect(answer('Accept')).toHaveAttribute('aria-pressed', 'true')
  await expect(page.getByText('You accepted on')).toBeVisible()
  await expectAccessible(page)
  await answer('Decline').click()
  await page.reload()
  await expect(answer('Decline')).toHaveAttribute('aria-pressed', 'true')
  await expect(page.getByText('You declined on')).toBeVisible()
})
