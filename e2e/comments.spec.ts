import type { Page } from '@playwright/test'
import { photo } from './photo.ts'
import { expect, keepAppNow, keptApp, password, test } from './test.ts'

/** Opens a post of the demo by its title. */
async function openPost(page: Page, title: string) {
  const ID = await page.evaluate(async title => {
    const { sessionID, xsrf_token } = JSON.parse(localStorage.getItem('settings')!)
    const headers = { 'X-Si': sessionID, 'X-XSRF-TOKEN': xsrf_token, 'Content-Type': 'application/json' }
    const answer = await fetch('/news.json', { method: 'POST', headers, body: '{}' })
    const { news } = (await answer.json()) as { news: { ID: number; title: string }[] }
    return news.find(one => one.title === title)?.ID
  }, title)
  await page.goto(`/#!/news/detail/${ID}`)
  await expect(page.getByRole('heading', { name: title })).toBeVisible()
}

const tap = 'The tap in 214 drips again'
const waits = 'Will be sent as soon as there is a connection'
const newComment = (page: Page) => page.getByRole('textbox', { name: 'Comment...' })
const send = (page: Page, name = 'Comment') => page.getByRole('button', { name, exact: true }).click()
const commentWith = (page: Page, text: string) => page.getByRole('article').filter({ hasText: text }).last()

async function choose(page: Page, files: Awaited<ReturnType<typeof photo>>[]) {
  const asked = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Add file' }).click()
  await (await asked).setFiles(files)
  for (const { name } of files) await page.getByRole('button', { name: `Remove ${name}` }).waitFor()
}

test('a comment with photos is written, sent, changed, answered and deleted', async ({ page, signIn }) => {
  await signIn('reception')
  await openPost(page, tap)
  await newComment(page).click()
  await page.keyboard.type('It drips into the lamp')
  await choose(page, [
    await photo('sink.jpg', 'red'),
    await photo('thumb.jpg', 'green'),
    await photo('lamp.jpg', 'blue'),
  ])
  await page.getByRole('button', { name: 'Remove thumb.jpg' }).click()
  await expect(page.getByText('thumb.jpg')).toBeHidden()
  await send(page)

  const comment = commentWith(page, 'It drips into the lamp')
  await expect(comment).toBeVisible()
  await page.reload()
  await expect(comment.getByRole('button', { name: /\.jpg$/ })).toHaveText(['sink.jpg', 'lamp.jpg'])

  await comment.getByRole('button', { name: 'Comment options' }).click()
  await page.getByRole('menuitem', { name: 'Edit' }).click()
  await page.getByRole('textbox', { name: 'Comment...' }).press('ControlOrMeta+End')
  await page.keyboard.type(' now')
  await send(page, 'Save')
  await expect(comment).toContainText('Edited')

  await comment.getByRole('button', { name: 'Reply' }).click()
  await page.keyboard.type('The technician is on the way')
  await page.keyboard.press('Control+Enter')
  const answer = commentWith(page, 'The technician is on the way')
  await expect(answer).toBeVisible()

  await page.reload()
  await comment.getByRole('button', { name: 'Comment options' }).click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await expect(page.getByText('Deleted comment')).toBeVisible()
  await expect(answer).toBeVisible()
  await page.reload()
  await expect(page.getByText('Deleted comment')).toBeVisible()
  await expect(comment).toBeHidden()
})

test('a comment that is sent at once waits for its photo, which can be taken off again at once', async ({
  page,
  signIn,
}) => {
  await signIn('reception')
  await openPost(page, tap)
  let arrive = () => {}
  const wanted = new Promise<void>(done => (arrive = done))
  await page.route('**/attachement/add', async route => {
    await wanted
    await route.continue()
  })
  await newComment(page).fill('It drips on')
  const asked = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Add file' }).click()
  await (await asked).setFiles(await photo('sink.jpg', 'red'))
  await send(page)
  await expect(page.getByText('Sending comment...')).toBeVisible()
  // On a slow line the post is read again only later.
  await page.route('**/news.json/*', () => {})
  arrive()
  const comment = commentWith(page, 'It drips on')
  const sink = comment.getByRole('button', { name: 'sink.jpg', exact: true })
  await expect(sink).toBeVisible()

  await comment.getByRole('button', { name: 'Comment options' }).click()
  await page.getByRole('menuitem', { name: 'Edit' }).click()
  await page.getByRole('button', { name: 'Remove sink.jpg' }).click()
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await expect(comment).toContainText('Edited')
  await page.unroute('**/news.json/*')
  await page.reload()
  await expect(comment).toContainText('Edited')
  await expect(sink).toBeHidden()
})

test('only writing takes the buttons of a repair away, and Tab leads on from a comment', async ({ page, signIn }) => {
  await signIn('technician')
  await page.goto('/#!/repair')
  await page.getByText('Tap drips').click()
  const done = page.getByRole('button', { name: 'Done', exact: true })
  await page.getByRole('button', { name: 'Comment', exact: true }).focus()
  await expect(done).toBeVisible()
  await newComment(page).focus()
  await expect(done).toBeHidden()
  for (const name of ['Add file', 'Comment']) {
    await page.keyboard.press('Tab')
    await expect(page.getByRole('button', { name, exact: true })).toBeFocused()
  }
  await page.keyboard.press('Tab')
  await expect(done).toBeVisible()
  await expect(page.locator('summary', { hasText: 'History' })).toBeFocused()

  await page.context().setOffline(true)
  await newComment(page).click()
  await page.keyboard.type('On my way')
  await send(page)
  await expect(page.getByText(waits)).toBeVisible()
  await expect(done).toBeVisible()
})

test('on a phone, one tap sends a comment, and one that is deleted stays away', async ({ browser, hotel, signIn }) => {
  const phone = { viewport: { width: 390, height: 780 }, hasTouch: true, isMobile: true }
  const page = await browser.newPage({ baseURL: hotel.address, ...phone })
  await signIn('reception', '/', page)
  await openPost(page, tap)
  await newComment(page).tap()
  await page.getByRole('toolbar', { name: 'Formatting' }).waitFor()
  await page.keyboard.type('It drips into the lamp')
  await page.getByRole('button', { name: 'Comment', exact: true }).tap()
  const comment = commentWith(page, 'It drips into the lamp')
  await comment.getByRole('button', { name: 'Comment options' }).tap()
  await page.getByRole('menuitem', { name: 'Delete' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).tap()
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(comment).toBeHidden()
  await page.goto('/#!/home')
  await page.reload()
  await expect(page.getByRole('main').getByRole('link').first()).toBeVisible()
  await expect(page.getByText('It drips into the lamp')).toBeHidden()
  await page.close()
})

test(
  'a comment outlives a lost network and a closed app, and arrives once',
  keptApp,
  async ({ page, hotel, signIn }) => {
    await signIn('housekeeping')
    await openPost(page, tap)
    await keepAppNow(page)
    await newComment(page).click()
    await page.keyboard.type('The carpet is wet')
    await choose(page, [await photo('carpet.jpg', 'brown')])

    // The server takes the comment, but its answer gets lost.
    await page.route('**/news/comments/create', async route => {
      await route.fetch()
      await route.abort()
    })
    await send(page)
    await expect(page.getByText(waits)).toBeVisible()
    await page.unroute('**/news/comments/create')
    await expect(page.getByText(waits)).toBeHidden()
    await expect(page.getByRole('article').filter({ hasText: 'The carpet is wet' })).toHaveCount(1)

    await newComment(page).click()
    await page.keyboard.type('And so is the wall')
    await hotel.stop()
    await send(page)
    await expect(page.getByText(waits)).toBeVisible()
    await page.goto('/#!/home')
    await page.reload()
    await hotel.restart()
    await openPost(page, tap)
    await expect(commentWith(page, 'And so is the wall')).toBeVisible()
    await page.reload()
    await expect(page.getByRole('article').filter({ hasText: 'The carpet is wet' })).toHaveCount(1)
    await expect(page.getByRole('article').filter({ hasText: 'And so is the wall' })).toHaveCount(1)
    await expect(newComment(page)).toHaveText('')
  },
)

test('the sign-in page of a wireless network is no answer: what is known shows, and nothing is lost', async ({
  page,
  signIn,
}) => {
  await signIn('housekeeping')
  await openPost(page, tap)
  const signInPage = { contentType: 'text/html', body: '<h1>Welcome! Please accept our terms</h1>' }
  await page.route(
    () => true,
    route => (route.request().resourceType() === 'fetch' ? route.fulfill(signInPage) : route.continue()),
  )
  await page.reload()
  await expect(page.getByText('You are offline')).toBeVisible()
  await newComment(page).click()
  await page.keyboard.type('It drips on')
  await send(page)
  await expect(page.getByText(waits)).toBeVisible()

  await page.unrouteAll()
  await expect(commentWith(page, 'It drips on')).toBeVisible()
  await expect(page.getByText('You are offline')).toBeHidden()
})

test('who is signed out while she writes goes on where she was, and her comment goes out', async ({ page, signIn }) => {
  await signIn('manager')
  await openPost(page, tap)
  await newComment(page).click()
  await page.keyboard.type('Typed in the last minute')
  // Her tap is the first to hear of it.
  await page.waitForLoadState('networkidle')
  await page.evaluate(async () => {
    const { sessionID, xsrf_token } = JSON.parse(localStorage.getItem('settings')!)
    await fetch('/user/logout', { headers: { 'X-Si': sessionID, 'X-XSRF-TOKEN': xsrf_token } })
  })
  await send(page)
  await expect(page.getByRole('alert')).toContainText('Your session has ended')
  await page.reload()
  await page.getByLabel('Name', { exact: true }).fill('manager')
  await page.keyboard.press('Enter')
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.keyboard.press('Enter')
  await expect(commentWith(page, 'Typed in the last minute')).toBeVisible()
})

test('who leaves a comment unfinished is asked, and finds it again or not', async ({ page, signIn }) => {
  await signIn('technician')
  await openPost(page, tap)
  await newComment(page).click()
  await page.keyboard.type('Which tap is it')
  const question = page.getByRole('dialog', { name: 'Unsaved comment' })

  await page.goBack()
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(newComment(page)).toHaveText('Which tap is it')
  await page.getByRole('button', { name: 'Back' }).click()
  await question.getByRole('button', { name: 'Save draft' }).click()
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()

  await openPost(page, tap)
  await expect(newComment(page)).toHaveText('Which tap is it')
  await page.goBack()
  await question.getByRole('button', { name: 'Discard' }).click()
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()
  await openPost(page, tap)
  await expect(newComment(page)).toHaveText('')

  // What is on its way arrives without her.
  let goOn = () => {}
  const isRead = new Promise<void>(done => (goOn = done))
  await page.route('**/comments/create', async route => {
    await isRead
    await route.continue()
  })
  await newComment(page).click()
  await page.keyboard.type('It is the left one')
  const sent = page.waitForRequest('**/comments/create')
  await send(page)
  await sent
  await page.goBack()
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()
  goOn()
  await openPost(page, tap)
  const comment = commentWith(page, 'It is the left one')
  await expect(comment).toBeVisible()
  await expect(newComment(page)).toHaveText('')

  // So does a change, also without a connection.
  await comment.getByRole('button', { name: 'Comment options' }).click()
  await page.getByRole('menuitem', { name: 'Edit' }).click()
  await newComment(page).press('ControlOrMeta+End')
  await page.keyboard.type(', I think')
  await page.context().setOffline(true)
  await send(page, 'Save')
  await page.goBack()
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()
  await page.context().setOffline(false)
  await openPost(page, tap)
  await expect(comment).toContainText('It is the left one, I think')
})

test('what was written without a connection stands among the comments at once, and late answers end no correction', async ({
  page,
  signIn,
}) => {
  await signIn('reception')
  await openPost(page, tap)
  await page.waitForLoadState('networkidle')
  const readings: (() => void)[] = []
  await page.route('**/news.json/*', async route => {
    const response = await route.fetch()
    await new Promise<void>(done => readings.push(done))
    await route.fulfill({ response })
  })
  const readAgain = () =>
    page.evaluate(() => ['pause', 'resume'].forEach(name => document.dispatchEvent(new Event(name))))
  await page.context().setOffline(true)
  await newComment(page).click()
  await page.keyboard.type('The left tap')
  await send(page)
  await page.getByText(waits).waitFor()
  await page.route('**/comments/create', async route => {
    // It was asked for before the comment was there.
    await readAgain()
    await expect.poll(() => readings.length).toBeGreaterThan(0)
    await route.continue()
  })
  await page.context().setOffline(false)
  const comment = commentWith(page, 'The left tap')
  const edit = async () => {
    await comment.getByRole('button', { name: 'Comment options' }).click()
    await page.getByRole('menuitem', { name: 'Edit' }).click()
    await newComment(page).press('ControlOrMeta+End')
  }
  await edit()
  await page.keyboard.type(', I')
  const arrived = page.waitForResponse('**/news.json/*')
  readings.shift()!()
  await (await arrived).finished()
  await page.keyboard.type(' think')
  await expect(newComment(page)).toHaveText('The left tap, I think')
})

test('photos of a comment outlast the app where there is no connection, and arrive once', async ({ page, signIn }) => {
  const context = page.context()
  // Phones cut a page off from its store now and then.
  await context.addInitScript(() => {
    const used = new Set<IDBDatabase>()
    const { transaction } = IDBDatabase.prototype
    IDBDatabase.prototype.transaction = function (...wanted) {
      if (used.has(this)) this.close()
      used.add(this)
      return transaction.apply(this, wanted)
    }
  })
  const add = async (page: Page, name: string) => {
    const asked = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'Add file' }).click()
    await (await asked).setFiles([await photo(name, 'blue')])
    const isKept = (name: string) => Object.values(localStorage).some(text => String(text).includes(name))
    await page.waitForFunction(isKept, name)
  }
  /** Phones end it without a word. */
  const openAgain = async (former: Page) => {
    await former.close()
    await context.setOffline(false)
    const page = await context.newPage()
    await page.goto('/')
    await page.getByRole('heading', { name: 'Home' }).waitFor()
    await openPost(page, tap)
    return page
  }
  await signIn('technician')
  await openPost(page, tap)
  await context.setOffline(true)
  await newComment(page).click()
  await page.keyboard.type('This valve')
  await add(page, 'valve.jpg')

  const second = await openAgain(page)
  await expect(newComment(second)).toHaveText('This valve')
  await second.getByRole('button', { name: 'Remove valve.jpg' }).waitFor()
  // She gives up a photo of which only the answer got lost.
  await second.route('**/attachement/add', async route => {
    await route.fetch()
    await context.setOffline(true)
    await route.abort()
  })
  await add(second, 'thumb.jpg')
  await second.waitForFunction(() => !navigator.onLine)
  await second.getByRole('button', { name: 'Cancel upload' }).click()
  await second.unrouteAll({ behavior: 'wait' })
  await add(second, 'wall.jpg')
  await send(second)
  await second.getByText(waits).waitFor()

  const third = await openAgain(second)
  const comment = commentWith(third, 'This valve')
  await expect(comment.getByRole('button', { name: /\.jpg$/ })).toHaveText(['valve.jpg', 'wall.jpg'])
  await expect(newComment(third)).toHaveText('')
  await expect(third.getByText('This valve')).toHaveCount(1)
})

test('somebody who is mentioned is led to the comment, however many came after it', async ({
  page,
  browser,
  hotel,
  signIn,
}) => {
  await signIn('reception')
  await openPost(page, tap)
  await newComment(page).click()
  await page.keyboard.type('Please look at it @Kari')
  await page.getByRole('option', { name: 'Karim Haddad Technician' }).click()
  await send(page)
  await expect(commentWith(page, 'Please look at it')).toContainText('@Karim Haddad')
  const numbers = Array.from({ length: 60 }, (_, number) => number)
  hotel.sql(`INSERT INTO comments (threadID, createrID, text, contentType, createTime)
    SELECT threadID, createrID, 'Drop ' || value, 'text/html', createTime + 1
    FROM (SELECT * FROM comments ORDER BY ID DESC LIMIT 1), json_each('${JSON.stringify(numbers)}')`)

  const other = await browser.newPage({ baseURL: hotel.address })
  await signIn('technician', '/notifications', other)
  await other.getByText('Mentions you').first().click()
  await expect(commentWith(other, 'Please look at it')).toBeInViewport()
  await expect(other.getByText(/^Drop \d+$/)).toHaveCount(numbers.length)
  await other.close()
})

/** Half a second of red, as a phone's camera would give it. */
const film = (page: Page) =>
  page.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 80, height: 60 })
    const recorder = new MediaRecorder(canvas.captureStream(20), { mimeType: 'video/webm' })
    const recorded = new Promise<Blob>(done => (recorder.ondataavailable = ({ data }) => done(data)))
    recorder.start()
    for (let frame = 0; frame < 20; frame++) {
      canvas.getContext('2d')!.fillStyle = frame % 2 ? '#f00' : '#e00'
      canvas.getContext('2d')!.fillRect(0, 0, 80, 60)
      await new Promise(done => setTimeout(done, 30))
    }
    recorder.stop()
    return [...new Uint8Array(await (await recorded).arrayBuffer())]
  })

test('a video in a text plays, and a picture that was deleted there is gone', async ({ page, signIn }) => {
  await signIn('technician')
  await openPost(page, tap)
  await newComment(page).click()
  await page.keyboard.type('Listen: ')
  const asked = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Picture', exact: true }).click()
  const video = { name: 'drip.webm', mimeType: 'video/webm', buffer: Buffer.from(await film(page)) }
  await (await asked).setFiles([video, await photo('thumb.jpg', 'green')])
  for (const name of ['drip.webm', 'thumb.jpg']) await newComment(page).getByAltText(name).waitFor()
  await page.keyboard.press('Backspace')
  await send(page)

  const comment = commentWith(page, 'Listen')
  await expect(comment).toBeVisible()
  await page.reload()
  await comment.getByRole('link', { name: 'Play video' }).click()
  const player = page.getByRole('dialog', { name: 'Video' }).locator('video')
  await expect.poll(() => player.evaluate((one: HTMLVideoElement) => one.videoWidth)).toBe(80)
  await page.goBack()
  await expect(comment.getByRole('region', { name: 'Attachments' })).toBeHidden()
})

test('who answers somebody else is asked about the half-written answer', async ({ page, signIn }) => {
  await signIn('technician')
  await openPost(page, tap)
  const [first, second] = [page.getByRole('article').nth(1), page.getByRole('article').nth(2)]
  await first.getByRole('button', { name: 'Reply' }).click()
  await page.keyboard.type('On my way')
  const question = page.getByRole('dialog', { name: 'Unsaved comment' })
  await second.getByRole('button', { name: 'Reply' }).click()
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(newComment(page)).toHaveText('On my way')
  await second.getByRole('button', { name: 'Reply' }).click()
  // So soon after the first one, a tap beside it counts as its second.
  await expect(async () => {
    await question.getByRole('button', { name: 'Discard' }).click({ timeout: 1000 })
    await expect(question).toBeHidden({ timeout: 1000 })
  }).toPass()
  await expect(newComment(page)).toHaveText('')
  // A photo alone is an answer, too, before it has arrived and afterwards.
  await page.route('**/attachement/add', route => route.abort())
  const asked = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Add file' }).click()
  await (await asked).setFiles(await photo('tap.jpg', 'blue'))
  await page.waitForFunction(() => Object.values(localStorage).some(text => String(text).includes('tap.jpg')))
  await page.unroute('**/attachement/add')
  const added = page.getByRole('button', { name: 'Remove tap.jpg' })
  await page.reload()
  await added.waitFor()
  await page.reload()
  await expect(added).toBeVisible()
})

test('an answer that is begun while a comment is on its way goes on when that arrives', async ({ page, signIn }) => {
  await signIn('technician')
  await openPost(page, tap)
  let arrive = () => {}
  const wanted = new Promise<void>(done => (arrive = done))
  await page.route('**/comments/create', async route => {
    await wanted
    await route.continue()
  })
  await newComment(page).click()
  await page.keyboard.type('Which room?')
  await send(page)
  await page.getByRole('article').nth(1).getByRole('button', { name: 'Reply' }).click()
  await page.keyboard.type('On my')
  arrive()
  await expect(commentWith(page, 'Which room?')).toBeVisible()
  await page.keyboard.type(' way')
  await expect(newComment(page)).toHaveText('On my way')

  // Nor does anybody ask about an answer that is on its way itself.
  await page.unroute('**/comments/create')
  await page.route('**/comments/create', route =>
    new Promise(done => setTimeout(done, 2000)).then(() => route.continue()),
  )
  await page.keyboard.press('Control+Enter')
  await commentWith(page, 'Which room?').getByRole('button', { name: 'Reply' }).click()
  await page.keyboard.type('214')
  await expect(commentWith(page, 'On my way')).toBeVisible()
  await expect(newComment(page)).toHaveText('214')

  // However long the entry takes to be read anew, all that has arrived stays in sight.
  await page.unroute('**/comments/create')
  await page.route('**/news.json/*', () => new Promise(() => undefined))
  await page.keyboard.type(' it is')
  await page.keyboard.press('Control+Enter')
  await expect(commentWith(page, '214 it is')).toBeVisible()
  await newComment(page).click()
  await page.keyboard.type('Thanks')
  await page.keyboard.press('Control+Enter')
  await expect(commentWith(page, 'Thanks')).toBeVisible()
  await expect(newComment(page)).toBeFocused()
  await page.keyboard.type('See you there')
  await send(page)
  for (const words of ['214 it is', 'Thanks', 'See you there']) await expect(commentWith(page, words)).toBeVisible()
})

test('the files of a post are opened, renamed, cropped before they are sent, and downloaded together', async ({
  page,
  signIn,
}) => {
  await signIn('reception')
  await openPost(page, tap)
  await page.getByRole('button', { name: /^Attachments/ }).click()
  await page.getByRole('button', { name: 'tap in 214.jpg', exact: true }).click()
  const viewer = page.getByRole('dialog', { name: 'Pictures' })
  await expect(viewer.getByRole('img').first()).toBeVisible()
  await page.goBack()
  await expect(viewer).toBeHidden()

  await page.getByRole('button', { name: 'Actions for the files' }).first().click()
  await page.getByRole('menuitem', { name: 'Rename' }).click()
  await page.getByRole('dialog').getByLabel('Name').fill('bathroom')
  await page.getByRole('dialog').getByRole('button', { name: 'Save' }).click()
  const renamed = page.getByRole('button', { name: 'bathroom.jpg', exact: true })
  await expect(renamed).toBeVisible()
  await page.reload()
  await page.getByRole('button', { name: /^Attachments/ }).click()
  await expect(renamed).toBeVisible()

  await choose(page, [await photo('a.jpg', 'red'), await photo('b.jpg', 'blue')])
  await page.getByRole('button', { name: 'Crop image' }).first().click()
  await page.getByRole('dialog').getByRole('button', { name: 'Save' }).click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await send(page)
  const files = page.getByRole('article').last().getByRole('region', { name: 'Attachments' })
  await files.getByRole('button', { name: 'Actions for the files' }).click()
  const archive = page.context().waitForEvent('response', response => response.url().endsWith('.zip'))
  await page.getByRole('menuitem', { name: 'Download all' }).click()
  expect((await archive).headers()['content-type']).toContain('zip')
})
