import type { Locator, Page } from '@playwright/test'
import { expectAccessible } from './accessibility.ts'
import { sendInterruptedRepair } from './interruptedRepair.ts'
import { expect, registerServiceWorker, withServiceWorker, test } from './test.ts'

async function openChecklist(page: Page, list: string, title: RegExp): Promise<Locator> {
  await page.goto(`/#!/${list}`)
  await page.getByRole('link', { name: title }).first().click()
  const checklist = page.getByRole('region', { name: 'Checklist' })
  await expect(checklist.getByText(/\d of \d/)).toBeVisible()
  return checklist
}

const row = (checklist: Locator, text: string) => checklist.getByRole('listitem').filter({ hasText: text })

test('answers of every type survive a reload, and a double tap counts once', async ({ page, signIn }) => {
  await signIn('technician')
  const checklist = await openChecklist(page, 'repair', /Tap drips/)
  await checklist.getByRole('checkbox', { name: /Ask at the desk/ }).dblclick()
  await checklist.getByLabel('Select answer').selectOption('Aerator')

  const number = checklist.getByLabel('Number').first()
  await number.fill('900')
  await expect(checklist.getByText('At most 200')).toBeVisible()
  await number.fill('12,5')
  // Leaving a field saves its answer. The tap that leaves the field counts, too, though the error above it disappears.
  await checklist.getByRole('checkbox', { name: /Part number/ }).click()
  await expect(row(checklist, 'Part number').getByRole('alert')).toBeVisible()
  await checklist.getByLabel('Note (required)').fill('A-17')
  await checklist.getByRole('button', { name: 'Not OK' }).click()
  // "Not OK" opens the form for a repair order. Going back without one returns to the same position in the checklist.
  await expect(page).toHaveURL(/\/repair\/create\/1\/REPAIR\?intentID=/)
  await page.goBack()
  await expect(checklist.getByRole('button', { name: 'Not OK' })).toBeInViewport()
  await row(checklist, 'Not OK').getByRole('button', { name: 'Repair order' }).click()
  await expect(page).toHaveURL(/\/repair\/create\/1\/REPAIR\?intentID=/)
  await page.goBack()
  // The user undoes the answer, and answers again.
  await row(checklist, 'Not OK').getByRole('button', { name: 'Actions for' }).click()
  await page.getByRole('menuitem', { name: 'Not done' }).click()
  await expect(checklist.getByRole('button', { name: 'Not OK' })).toHaveAttribute('aria-pressed', 'false')
  await checklist.getByRole('button', { name: 'Not OK' }).click()
  await expect(page).toHaveURL(/\/repair\/create\/1\/REPAIR\?intentID=/)
  await page.goBack()

  const openProblem = async () => {
    await checklist.getByRole('button', { name: 'Actions for Close the stopcock' }).click()
    await page.getByRole('menuitem', { name: 'Problem' }).click()
  }
  await openProblem()
  const dialog = page.getByRole('dialog', { name: 'Problem' })
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog).toContainText('Please enter a reason')
  await dialog.getByRole('textbox').fill('It is stuck')
  const chooser = page.waitForEvent('filechooser')
  await dialog.getByRole('button', { name: 'Add file' }).click()
  await (await chooser).setFiles('app/public/img/logo.svg')
  await expect(dialog.getByRole('img', { name: 'logo.svg' })).toBeVisible()
  // Phones may close the app while the camera is open, so the text and the photo must survive a reload.
  await page.reload()
  await openProblem()
  await expect(dialog.getByRole('textbox')).toHaveValue('It is stuck')
  await expect(dialog.getByRole('img', { name: 'logo.svg' })).toBeVisible()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(checklist.getByText('6 of 7')).toBeVisible()
  await expect(row(checklist, 'Close the stopcock').getByTitle('logo.svg')).toBeVisible()

  await page.reload()
  await expect(checklist.getByText('6 of 7')).toBeVisible()
  await expect(checklist.getByRole('checkbox', { name: /Ask at the desk/ })).toBeChecked()
  await expect(checklist.getByLabel('Select answer')).toHaveValue('1')
  await expect(number).toHaveValue('12.5')
  await expect(checklist.getByLabel('Note (required)')).toHaveValue('A-17')
  await expect(checklist.getByRole('button', { name: 'Not OK' })).toHaveAttribute('aria-pressed', 'true')
  await expect(row(checklist, 'Close the stopcock')).toContainText('It is stuck')
  await expect(row(checklist, 'Anything else')).toContainText('Next')
  await expectAccessible(page, '[aria-label="Checklist"]')

  // An invalid input replaces neither the saved answer nor the text in the field.
  for (const [typed, complaint] of [
    ['900', 'At most 200'],
    ['12,5 l', 'No valid number!'],
  ] as const) {
    await number.fill(typed)
    await number.blur()
    await expect(row(checklist, 'Drops a minute')).toContainText(complaint)
    await expect(number).toHaveValue(typed)
  }
  await page.reload()
  await expect(number).toHaveValue('12.5')
  await expect(checklist.getByText('6 of 7')).toBeVisible()

  // A number outside the limits is accepted only together with a problem.
  await number.fill('900')
  await row(checklist, 'Drops a minute').getByRole('button', { name: 'Problem' }).click()
  await dialog.getByRole('textbox').fill('The pipe has burst')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(row(checklist, 'Drops a minute')).toContainText('The pipe has burst')
  await page.reload()
  await expect(number).toHaveValue('900')
})

test('a repair order for a failed item is linked to that item, also if the phone reloads the page', async ({
  page,
  signIn,
}) => {
  await signIn('technician')
  const checklist = await openChecklist(page, 'repair', /Tap drips/)
  await checklist.getByRole('button', { name: 'Not OK' }).click()
  await sendInterruptedRepair(page, 'The shelf is loose')
  await expect(row(checklist, 'Not OK')).toContainText('The shelf is loose')
  await page.reload()
  await expect(row(checklist, 'Not OK')).toContainText('The shelf is loose')
})

test('a repair order for a failed item starts with its note and its photo', async ({ page, signIn }) => {
  await signIn('housekeeping')
  const checklist = await openChecklist(page, 'tasks', /Inspect room 507/)
  await row(checklist, 'Lights work').getByRole('button', { name: 'Repair order' }).click()
  const title = page.getByLabel('In a few words')
  await expect(title).toHaveValue('The left one is dark')

  // Only the first line of a note becomes the title of the repair order.
  await page.goBack()
  const television = row(checklist, 'Television works')
  await television.getByRole('button', { name: 'Actions for Television works' }).click()
  await page.getByText('Add note').click()
  await page.getByRole('textbox', { name: 'Note' }).fill('No picture on <ITV>.\nThe remote has lost its lid')
  await page.getByRole('button', { name: 'Save' }).click()
  const chooser = page.waitForEvent('filechooser')
  await television.getByRole('button', { name: 'Actions for Television works' }).click()
  await page.getByRole('menuitem', { name: 'Add attachment' }).click()
  await (await chooser).setFiles('app/public/img/logo.svg')
  await television.getByRole('button', { name: 'Not OK' }).click()
  await expect(page.getByRole('textbox', { name: 'Anything else?' })).toHaveText(
    'No picture on <ITV>.The remote has lost its lid',
  )
  await expect(title).toHaveValue('No picture on <ITV>.')
  await expect(page.getByText('logo.svg')).toBeVisible()
})

test(
  'offline answers survive a restart of the app, and are sent in order',
  withServiceWorker,
  async ({ page, context, hotel, signIn }) => {
    await signIn('technician')
    await registerServiceWorker(page)
    const checklist = await openChecklist(page, 'repair', /Tap drips/)
    const isTaken = () => page.waitForResponse(/respond$/)
    await Promise.all([isTaken(), checklist.getByRole('button', { name: 'OK', exact: true }).click()])
    await Promise.all([isTaken(), checklist.getByRole('button', { name: 'N/A' }).click()])
    await hotel.stop()
    await checklist.getByRole('checkbox', { name: /Close the stopcock/ }).click()
    await checklist.getByRole('checkbox', { name: /Ask at the desk/ }).click()
    await checklist.getByRole('checkbox', { name: /Close the stopcock/ }).click()
    await checklist.getByLabel('Note (required)').fill('A-17')
    await page.keyboard.press('Tab')
    await checklist.getByLabel('Select answer').selectOption('Aerator')
    await expect(checklist.getByRole('status')).toContainText('5 answers are waiting for a connection.')
    await checklist.getByRole('button', { name: 'Actions for Ask at the desk' }).click()
    const chooser = page.waitForEvent('filechooser')
    await page.getByRole('menuitem', { name: 'Add attachment' }).click()
    await (await chooser).setFiles('app/public/img/logo.svg')
    await expect(checklist.getByAltText('logo.svg')).toBeVisible()
    await checklist.getByLabel('Note (optional)').fill('The bulb is')
    await page.close()

    const reopenedPage = await context.newPage()
    const sentQuestIDs: string[] = []
    reopenedPage.on('response', response => {
      if (response.url().endsWith('/respond')) sentQuestIDs.push(response.request().postDataJSON().questID)
    })
    const sameList = await openChecklist(reopenedPage, 'repair', /Tap drips/)
    await expect(sameList.getByRole('checkbox', { name: /Ask at the desk/ })).toBeChecked()
    await expect(sameList.getByRole('checkbox', { name: /Close the stopcock/ })).not.toBeChecked()
    await expect(sameList.getByLabel('Note (required)')).toHaveValue('A-17')
    await expect(sameList.getByLabel('Note (optional)')).toHaveValue('The bulb is')
    await expect(sameList.getByRole('button', { name: 'N/A' })).toHaveAttribute('aria-pressed', 'true')
    await expect(sameList.getByText('5 of 7')).toBeVisible()

    // The queued answers are sent from any page, not only from the checklist.
    await reopenedPage.goto('/#!/home')
    await hotel.restart()
    await reopenedPage.reload()
    await expect.poll(() => sentQuestIDs).toHaveLength(7)
    const [stopcock, desk, , note, seal, , rest] = sentQuestIDs
    expect(sentQuestIDs).toEqual([stopcock, desk, stopcock, note, seal, desk, rest])
    await openChecklist(reopenedPage, 'repair', /Tap drips/)
    await expect(sameList.getByText('5 of 7')).toBeVisible()
    await expect(sameList.getByTitle('logo.svg')).toBeVisible()
    await expect(sameList.getByRole('status')).toBeHidden()
  },
)

test('an answer whose response got lost counts once; one that came too late is returned with the reason', async ({
  page,
  browser,
  baseURL,
  signIn,
}) => {
  await signIn('technician')
  const checklist = await openChecklist(page, 'repair', /Tap drips/)
  // The responses get lost. As long as `serverReceives` is true, the server still receives the answers.
  let serverReceives = true
  await page.route('**/respond', async route => {
    if (serverReceives) await route.fetch()
    await route.abort()
  })
  await checklist.getByRole('checkbox', { name: /Ask at the desk/ }).click()
  await expect(checklist.getByRole('status')).toContainText('One answer is waiting')
  serverReceives = false
  await checklist.getByRole('checkbox', { name: /Close the stopcock/ }).click()
  await checklist.getByLabel('Note (required)').fill('A-17')
  await page.keyboard.press('Tab')
  await checklist.getByLabel('Select answer').selectOption('Aerator')
  await expect(checklist.getByRole('status')).toContainText('4 answers are waiting')

  const other = await (await browser.newContext({ baseURL, viewport: { width: 390, height: 780 } })).newPage()
  await signIn('reception', '/', other)
  const sameList = await openChecklist(other, 'repair', /Tap drips/)
  await expect(sameList.getByRole('checkbox', { name: /Ask at the desk/ })).toBeChecked()
  await sameList.getByLabel('Note (required)').fill('B-20')
  await sameList.getByLabel('Note (required)').blur()
  await expect(row(sameList, 'Part number')).toContainText('Done')

  await page.unroute('**/respond')
  await checklist.getByRole('button', { name: 'Retry sending' }).click()
  const refused = row(checklist, 'Part number')
  await expect(refused.getByRole('alert')).toContainText('Someone else has already answered this.')
  await expect(refused.getByRole('alert')).toContainText('A-17')
  await expect(refused).toContainText('B-20')
  await expect(checklist.getByRole('status')).toBeHidden()
  await page.reload()
  await expect(checklist.getByText('4 of 7')).toBeVisible()
  // The rejected answer is reported on every page, with a link to the checklist.
  await page.goto('/#!/news')
  const rejection = page.getByRole('alert').filter({ hasText: 'An answer was not accepted: Tap drips' })
  await rejection.getByRole('button', { name: 'Show' }).click()
  await expect(refused.getByRole('alert')).toBeInViewport()
  await refused.getByRole('button', { name: 'OK' }).click()
  await expect(rejection).toBeHidden()
  await expect(checklist.getByRole('alert')).toHaveCount(0)
})

test('once a task is done, old answers in its checklist change only after a confirmation', async ({
  page,
  hotel,
  signIn,
}) => {
  hotel.sql(`
    INSERT INTO questResponses (kind, entryID, dayID, questID, userID, activeUserID, state, createTime)
      SELECT 'task', taskID, dayID, quests.ID, 5, 5, 'done', 1
      FROM quests JOIN taskVersions USING (checklistID) JOIN taskDays ON versionID = taskVersions.ID
      WHERE quest LIKE '%Ask at the desk%' OR quest LIKE '%Close the stopcock%'`)
  await signIn('technician')
  const checklist = await openChecklist(page, 'repair', /Tap drips/)
  // While the task is in progress, even an old answer changes without a confirmation.
  const other = checklist.getByRole('checkbox', { name: /Close the stopcock/ })
  const isTaken = page.waitForResponse(/respond$/)
  await other.click()
  await expect(other).not.toBeChecked()
  await isTaken

  hotel.sql("UPDATE taskDays SET state = 'inEvaluation' WHERE list = 'repair'")
  await page.reload()
  // Until the current state has loaded, the page shows the stored one.
  await expect(page.getByRole('region', { name: 'Tap drips' }).getByText('Result to be checked')).toBeVisible()
  const item = checklist.getByRole('checkbox', { name: /Ask at the desk/ })
  for (const [choice, isChecked] of [
    ['Cancel', true],
    ['Change', false],
  ] as const) {
    await item.click()
    await page.getByRole('dialog', { name: 'Ask at the desk' }).getByRole('button', { name: choice }).click()
    await expect(item).toBeChecked({ checked: isChecked })
  }
})

test.describe('on a touchscreen', () => {
  test.use({ hasTouch: true })

  test('scrolling across a slider changes nothing, and a tap confirms the typed text', async ({ page, signIn }) => {
    await signIn('technician')
    const checklist = await openChecklist(page, 'repair', /Tap drips/)
    const slider = checklist.getByRole('slider')
    const number = checklist.getByRole('textbox', { name: 'Number' })
    const touch = await page.context().newCDPSession(page)
    /**
     * Drags a finger from a point of the slider to the side and up, in pixels. `from` is a fraction of the slider's
     * width.
     */
    async function dragFinger(from: number, aside: number, up: number) {
      await slider.evaluate(element => element.scrollIntoView({ block: 'center' }))
      const { x, y, width, height } = (await slider.boundingBox())!
      const at = (part: number) => ({ x: x + width * from + aside * part, y: y + height / 2 - up * part })
      await touch.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [at(0)] })
      for (let step = 1; step <= 10; step++) {
        await touch.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: [at(step / 10)] })
      }
      await touch.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
    }
    await dragFinger(0.5, 20, 200)
    await dragFinger(0.02, 0, 200)
    await dragFinger(0.5, 100, 0)
    await expect(number).toHaveValue('')
    await dragFinger(0.02, 100, 0)
    await expect(row(checklist, 'Drops a minute')).toContainText('Done')
    await expect(number).not.toHaveValue('')

    const part = checklist.getByRole('checkbox', { name: /Part number/ })
    await checklist.getByLabel('Note (required)').fill('A-17')
    const isTaken = page.waitForResponse(/respond$/)
    await part.tap()
    await isTaken
    await page.reload()
    await expect(part).toBeChecked()
  })
})

test('checkpoints in a fixed order: tags prove where the user is, and lead to the next checkpoint', async ({
  page,
  hotel,
  signIn,
}) => {
  hotel.sql(`
    UPDATE checklists SET fixedOrder = 1 WHERE ID IN (SELECT checklistID FROM quests WHERE questType = 'checkpoint');
    UPDATE quests SET meta = json_set(meta, '$.tagRequired', json('true'), '$.smartTagID', 'stop' || pos)
    WHERE questType = 'checkpoint';`)
  // Simulates a phone that reads NFC tags and scans codes with its camera.
  await page.addInitScript(() => {
    const device = {
      onTag: (hold: unknown) => Object.assign(window, { hold }),
      readCode: async () => `${location.origin}/tag/stop3`,
    }
    Object.assign(window, { nativeDevice: device })
  })
  const hold = (smartTagID: string) => page.evaluate(tag => Object(window).hold(tag), { smartTagID })

  await signIn('technician')
  const checklist = await openChecklist(page, 'tasks?filter=all', /Night round/)
  await expect(checklist.getByText('Next: Front desk')).toBeVisible()
  await hold('stop3')
  await expect(checklist.getByRole('alert')).toContainText('You scanned the wrong tag.')
  await hold('stop1')
  await expect(checklist.getByText('Next: Car park')).toBeVisible()
  // A tag that is scanned too early leads to the item that comes first.
  await hold('stop3')
  await expect(row(checklist, 'Main door')).toContainText('must be completed in sequential order')
  await checklist.getByRole('checkbox', { name: 'Barrier closed' }).click()
  await expect(row(checklist, 'Barrier closed')).toContainText('must be completed in sequential order')
  // If the answer is rejected, its text and its photo stay.
  const barrier = checklist.getByRole('button', { name: 'Actions for Barrier closed' })
  await barrier.click()
  await page.getByRole('menuitem', { name: 'Problem' }).click()
  const dialog = page.getByRole('dialog', { name: 'Problem' })
  await dialog.getByRole('textbox').fill('It is bent')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog).toContainText('must be completed in sequential order')
  await expect(dialog.getByRole('textbox')).toHaveValue('It is bent')
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  const chooser = page.waitForEvent('filechooser')
  await barrier.click()
  await page.getByRole('menuitem', { name: 'Add attachment' }).click()
  await (await chooser).setFiles('app/public/img/logo.svg')
  await expect(row(checklist, 'Barrier closed')).toContainText('logo.svg')
  await row(checklist, 'Main door').getByRole('button', { name: 'OK', exact: true }).click()
  await checklist.getByRole('button', { name: 'Scan QR' }).click()
  await checklist.getByRole('checkbox', { name: 'Barrier closed' }).click()
  await page.reload()
  await expect(checklist.getByText('4 of 9')).toBeVisible()
})

test('checkpoints are set up by scanning their tags, and existing answers stay', async ({ page, hotel, signIn }) => {
  await page.addInitScript(() => {
    const device = {
      onTag: (hold: unknown) => Object.assign(window, { hold }),
      readCode: async () => `${location.origin}/tag/boiler`,
    }
    Object.assign(window, { nativeDevice: device })
  })
  const hold = (nfcID: string) => page.evaluate(tag => Object(window).hold(tag), { nfcID })

  await signIn('manager')
  const checklist = await openChecklist(page, 'tasks?filter=all', /Night round/)
  const isTaken = page.waitForResponse(/respond$/)
  await checklist.getByRole('checkbox', { name: 'Front desk' }).click()
  await isTaken
  hotel.sql(`
    UPDATE quests SET meta = json_set(meta, '$.' || iif(pos < 7, 'nfcRequired', 'tagRequired'), json('true'))
    WHERE questType = 'checkpoint';`)
  await page.reload()
  await checklist.getByRole('link', { name: 'Set up checkpoints' }).click()
  await expect(page.getByRole('heading', { name: 'Front desk' })).toBeVisible()
  await hold('04:01')
  await expect(page.getByRole('heading', { name: 'Car park' })).toBeVisible()
  await hold('04:02')
  await hold('04:03')
  await page.getByRole('button', { name: 'Scan QR' }).click()
  await expect(page.getByText('Every checkpoint has a tag.')).toBeVisible()
  await page.getByRole('button', { name: 'Car park: unlink tag' }).click()
  await hold('04:05')
  await expectAccessible(page, 'main')
  await page.getByRole('button', { name: 'Save' }).click()

  await expect(checklist.getByText('1 of 9')).toBeVisible()
  await expect(checklist.getByText('Please configure the NFC checkpoints.')).toBeHidden()
  await page.reload()
  await expect(checklist.getByText('1 of 9')).toBeVisible()
  await expect(checklist.getByText('Please configure the NFC checkpoints.')).toBeHidden()

  // Two users may set up the checkpoints at the same time.
  hotel.sql(`UPDATE quests SET meta = json_remove(meta, '$.nfcID') WHERE meta ->> 'nfcID' IN ('04:01', '04:03')`)
  await page.reload()
  await checklist.getByRole('link', { name: 'Set up checkpoints' }).click()
  await expect(page.getByRole('heading', { name: 'Front desk' })).toBeVisible()
  await hold('04:01')
  hotel.sql(
    `UPDATE quests SET meta = json_set(meta, '$.nfcID', '04:03') WHERE meta ->> 'nfcRequired' AND meta ->> 'nfcID' IS NULL`,
  )
  await page.getByRole('button', { name: 'Save' }).click()
  await expect(checklist.getByText('1 of 9')).toBeVisible()
  await expect(checklist.getByText('Please configure the NFC checkpoints.')).toBeHidden()
})
