import { expectAccessible } from './accessibility.ts'
import { expect, test } from './test.ts'

test('a technician takes a round that nobody has, and reads a meter', async ({ page, signIn }) => {
  await signIn('technician')
  await page.goto('/#!/ppm')
  await page.getByRole('button', { name: 'Accept' }).click()
  await expect(page.getByText('Are you sure you want to accept Fire door 6: Fire doors?')).toBeVisible()
  await page.getByRole('dialog').getByRole('button', { name: 'Accept' }).click()
  await expect(page.getByRole('button', { name: 'Fire doors (Mine)' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Accept' })).toHaveCount(0)
  await expectAccessible(page)

  await page.goto('/#!/assets')
  await page.getByRole('button', { name: 'Filter' }).click()
  await page.getByLabel('Search', { exact: true }).last().fill('boiler room')
  await page.getByRole('button', { name: 'Show list' }).click()
  await page.getByRole('link', { name: 'Boiler 2' }).click()
  await expect(page.getByText('Burner service').first()).toBeVisible()

  const form = page.getByRole('dialog')
  const measure = async (reading: string) => {
    await page.getByRole('button', { name: 'Measurement' }).click()
    await form.getByLabel('Meter reading in m³').fill(reading)
    await form.getByRole('button', { name: 'Save' }).dblclick()
    await expect(form).toHaveCount(0)
  }
  await measure('87000')
  await expect(page.getByText('87,000 m³')).toBeVisible()
  await measure('12')
  await expectAccessible(page)
  await expect(page.getByText('This is less than the last time: 87,000')).toBeVisible()

  // Each is there once, and what was a slip of the finger is taken back.
  await page.getByRole('link', { name: '12 m³' }).click()
  const readings = page.getByText(/^(12|87,000) m³$/)
  await expect(readings).toHaveCount(2)
  await expectAccessible(page)
  await page.getByRole('button', { name: 'More' }).first().click()
  await page.getByRole('menuitem', { name: 'Delete measurement' }).click()
  await form.getByRole('button', { name: 'Delete' }).click()
  await expect(readings).toHaveText(['87,000 m³'])
  await page.reload()
  await expect(readings).toHaveText(['87,000 m³'])
})
