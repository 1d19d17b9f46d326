import type { Page } from '@playwright/test'
import { photo } from './photo.ts'
import { expect, registerServiceWorker, withServiceWorker, password, test } from './test.ts'

/** Opens a post of the demo data by its title. */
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

const postTitle = 'The tap in 214 drips again'
const pendingText = 'Will be sent as soon as you’re back online'
const newComment = (page: Page) => page.getByRole('textbox', { name: 'Comment...' })
const send = (page: Page, name = 'Comment') => page.getByRole('button', { name, exact: true }).click()
const commentWith = (page: Page, text: string) => page.getByRole('article').filter({ hasText: text }).last()

async function attachFiles(page: Page, files: Awaited<ReturnType<typeof photo>>[]) {
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Add file' }).click()
  await (await chooser).setFiles(files)
  for (const { name } of files) await page.getByRole('button', { name: `Remove ${name}` }).waitFor()
}

test('a comment with photos is created, edited, answered and deleted', async ({ page, signIn }) => {
  await signIn('reception')
  await openPost(page, postTitle)
  await newComment(page).click()
  await page.keyboard.type('It drips into the lamp')
  await attachFiles(page, [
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

test('a comment sent during an upload waits for its photo, which can be removed right after that', async ({
  page,
  signIn,
}) => {
  await signIn('reception')
  await openPost(page, postTitle)
  let arrive = () => {}
  const wanted = new Promise<void>(done => (arrive = done))
  await page.route('**/attachement/add', async route => {
    await wanted
    await route.continue()
  })
  await newComment(page).fill('It drips on')
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Add file' }).click()
  await (await chooser).setFiles(await photo('sink.jpg', 'red'))
  await send(page)
  await expect(page.getByText('Sending comment...')).toBeVisible()
  // On a slow connection, reloading the post takes a while.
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

test('a repair hides its buttons only while a comment is being written, and Tab moves on from the comment', async ({
  page,
  signIn,
}) => {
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
  await expect(page.getByText(pendingText)).toBeVisible()
  await expect(done).toBeVisible()
})

test('on a phone, one tap sends a comment, and a deleted comment does not come back', async ({
  browser,
  hotel,
  signIn,
}) => {
  const phone = { viewport: { width: 390, height: 780 }, hasTouch: true, isMobile: true }
  const page = await browser.newPage({ baseURL: hotel.address, ...phone })
  await signIn('reception', '/', page)
  await openPost(page, postTitle)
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
  'a comment is sent exactly once, despite a lost response, a lost connection and a closed app',
  withServiceWorker,
  async ({ page, hotel, signIn }) => {
    await signIn('housekeeping')
    await openPost(page, postTitle)
    await registerServiceWorker(page)
    await newComment(page).click()
    await page.keyboard.type('The carpet is wet')
    await attachFiles(page, [await photo('carpet.jpg', 'brown')])

    // The server saves the comment, but its response gets lost.
    await page.route('**/news/comments/create', async route => {
      await route.fetch()
      await route.abort()
    })
    await send(page)
    await expect(page.getByText(pendingText)).toBeVisible()
    await page.unroute('**/news/comments/create')
    await expect(page.getByText(pendingText)).toBeHidden()
    await expect(page.getByRole('article').filter({ hasText: 'The carpet is wet' })).toHaveCount(1)

    await newComment(page).click()
    await page.keyboard.type('And so is the wall')
    await hotel.stop()
    await send(page)
    await expect(page.getByText(pendingText)).toBeVisible()
    await page.goto('/#!/home')
    await page.reload()
    await hotel.restart()
    await openPost(page, postTitle)
    await expect(commentWith(page, 'And so is the wall')).toBeVisible()
    await page.reload()
    await expect(page.getByRole('article').filter({ hasText: 'The carpet is wet' })).toHaveCount(1)
    await expect(page.getByRole('article').filter({ hasText: 'And so is the wall' })).toHaveCount(1)
    await expect(newComment(page)).toHaveText('')
  },
)

test('the login page of a public Wi-Fi counts as offline: cached content is shown, and nothing is lost', async ({
  page,
  signIn,
}) => {
  await signIn('housekeeping')
  await openPost(page, postTitle)
  const signInPage = { contentType: 'text/html', body: '<h1>Welcome! Please accept our terms</h1>' }
  await page.route(
    () => true,
    route => (route.request().resourceType() === 'fetch' ? route.fulfill(signInPage) : route.continue()),
  )
  await page.reload()
  await expect(page.getByText('You’re offline')).toBeVisible()
  await newComment(page).click()
  await page.keyboard.type('It drips on')
  await send(page)
  await expect(page.getByText(pendingText)).toBeVisible()

  await page.unrouteAll()
  await expect(commentWith(page, 'It drips on')).toBeVisible()
  await expect(page.getByText('You’re offline')).toBeHidden()
})

test('a comment written after the session has ended is sent as soon as the user signs in again', async ({
  page,
  signIn,
}) => {
  await signIn('manager')
  await openPost(page, postTitle)
  await newComment(page).click()
  await page.keyboard.type('Typed in the last minute')
  // Wait for all other requests: none of them may notice the ended session before the comment is sent.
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

test('leaving an unfinished comment asks whether to keep it as a draft', async ({ page, signIn }) => {
  await signIn('technician')
  await openPost(page, postTitle)
  await newComment(page).click()
  await page.keyboard.type('Which tap is it')
  const question = page.getByRole('dialog', { name: 'Unsaved comment' })

  await page.goBack()
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(newComment(page)).toHaveText('Which tap is it')
  await page.getByRole('button', { name: 'Back' }).click()
  await question.getByRole('button', { name: 'Save draft' }).click()
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()

  await openPost(page, postTitle)
  await expect(newComment(page)).toHaveText('Which tap is it')
  await page.goBack()
  await question.getByRole('button', { name: 'Discard' }).click()
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()
  await openPost(page, postTitle)
  await expect(newComment(page)).toHaveText('')

  // A comment that is being sent arrives, even if the user leaves the page.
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
  await openPost(page, postTitle)
  const comment = commentWith(page, 'It is the left one')
  await expect(comment).toBeVisible()
  await expect(newComment(page)).toHaveText('')

  // An edited comment is sent after leaving the page, too, even if it was saved offline.
  await comment.getByRole('button', { name: 'Comment options' }).click()
  await page.getByRole('menuitem', { name: 'Edit' }).click()
  await newComment(page).press('ControlOrMeta+End')
  await page.keyboard.type(', I think')
  await page.context().setOffline(true)
  await send(page, 'Save')
  await page.goBack()
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()
  await page.context().setOffline(false)
  await openPost(page, postTitle)
  await expect(comment).toContainText('It is the left one, I think')
})

test('a comment written offline is shown at once, and a late response does not interrupt editing it', async ({
  page,
  signIn,
}) => {
  await signIn('reception')
  await openPost(page, postTitle)
  await page.waitForLoadState('networkidle')
  const heldResponses: (() => void)[] = []
  await page.route('**/news.json/*', async route => {
    const response = await route.fetch()
    await new Promise<void>(done => heldResponses.push(done))
    await route.fulfill({ response })
  })
  const refreshPost = () =>
    page.evaluate(() => ['pause', 'resume'].forEach(name => document.dispatchEvent(new Event(name))))
  await page.context().setOffline(true)
  await newComment(page).click()
  await page.keyboard.type('The left tap')
  await send(page)
  await page.getByText(pendingText).waitFor()
  await page.route('**/comments/create', async route => {
    // This response was requested before the comment was saved, so it doesn't contain the comment.
    await refreshPost()
    await expect.poll(() => heldResponses.length).toBeGreaterThan(0)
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
  heldResponses.shift()!()
  await (await arrived).finished()
  await page.keyboard.type(' think')
  await expect(newComment(page)).toHaveText('The left tap, I think')
})

test('every page shows a rejected comment with the name of its entry', async ({ page, signIn }) => {
  await signIn('technician')
  await openPost(page, postTitle)
  await page.context().setOffline(true)
  await newComment(page).click()
  await page.keyboard.type('On my way')
  await send(page)
  await page.getByText(pendingText).waitFor()
  await page.goBack()
  await page.route('**/comments/create', route => route.fulfill({ status: 403, json: { success: false } }))
  await page.context().setOffline(false)
  await expect(page.getByRole('alert')).toContainText(`${postTitle} · Comment: On my way`)
})

test('offline: photos of a comment survive a restart of the app, and are sent once', async ({ page, signIn }) => {
  const context = page.context()
  // Simulates phones that sometimes close a page's connection to IndexedDB.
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
    const chooser = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'Add file' }).click()
    await (await chooser).setFiles([await photo(name, 'blue')])
    const isKept = (name: string) => Object.values(localStorage).some(text => String(text).includes(name))
    await page.waitForFunction(isKept, name)
  }
  /** Closes the app without warning, as phones do, and opens it again with a connection. */
  const restartApp = async (former: Page) => {
    await former.close()
    await context.setOffline(false)
    const page = await context.newPage()
    await page.goto('/')
    await page.getByRole('heading', { name: 'Home' }).waitFor()
    await openPost(page, postTitle)
    return page
  }
  await signIn('technician')
  await openPost(page, postTitle)
  await context.setOffline(true)
  await newComment(page).click()
  await page.keyboard.type('This valve')
  await add(page, 'valve.jpg')

  const second = await restartApp(page)
  await expect(newComment(second)).toHaveText('This valve')
  await second.getByRole('button', { name: 'Remove valve.jpg' }).waitFor()
  // The user cancels an upload that the server has received, but whose response got lost.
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
  await second.getByText(pendingText).waitFor()

  const third = await restartApp(second)
  const comment = commentWith(third, 'This valve')
  await expect(comment.getByRole('button', { name: /\.jpg$/ })).toHaveText(['valve.jpg', 'wall.jpg'])
  await expect(newComment(third)).toHaveText('')
  await expect(third.getByText('This valve')).toHaveCount(1)
})

test('the notification about a mention opens at that comment, however many newer ones there are', async ({
  page,
  browser,
  hotel,
  signIn,
}) => {
  await signIn('reception')
  await openPost(page, postTitle)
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

/** Records half a second of red video, as a phone's camera would, and returns its bytes. */
const recordVideo = (page: Page) =>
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

test('a video in a text can be played, and a picture deleted from the text is gone', async ({ page, signIn }) => {
  await signIn('technician')
  await openPost(page, postTitle)
  await newComment(page).click()
  await page.keyboard.type('Listen: ')
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Picture', exact: true }).click()
  const video = { name: 'drip.webm', mimeType: 'video/webm', buffer: Buffer.from(await recordVideo(page)) }
  await (await chooser).setFiles([video, await photo('thumb.jpg', 'green')])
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

test('replying to another comment asks about the unfinished reply', async ({ page, signIn }) => {
  await signIn('technician')
  await openPost(page, postTitle)
  const [first, second] = [page.getByRole('article').nth(1), page.getByRole('article').nth(2)]
  await first.getByRole('button', { name: 'Reply' }).click()
  await page.keyboard.type('On my way')
  const question = page.getByRole('dialog', { name: 'Unsaved comment' })
  await second.getByRole('button', { name: 'Reply' }).click()
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(newComment(page)).toHaveText('On my way')
  await second.getByRole('button', { name: 'Reply' }).click()
  // The app may ignore a click as part of a double click, since it comes soon after the previous one.
  await expect(async () => {
    if (await question.isVisible()) await question.getByRole('button', { name: 'Discard' }).click({ timeout: 1000 })
    await expect(question).toBeHidden({ timeout: 1000 })
  }).toPass()
  await expect(newComment(page)).toHaveText('')
  // The draft of a reply is stored even if it contains only a photo, both before and after the photo is uploaded.
  await page.route('**/attachement/add', route => route.abort())
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Add file' }).click()
  await (await chooser).setFiles(await photo('tap.jpg', 'blue'))
  await page.waitForFunction(() => Object.values(localStorage).some(text => String(text).includes('tap.jpg')))
  await page.unroute('**/attachement/add')
  const added = page.getByRole('button', { name: 'Remove tap.jpg' })
  await page.reload()
  await added.waitFor()
  await page.reload()
  await expect(added).toBeVisible()
})

test('a reply begun while another comment is being sent is not interrupted by its arrival', async ({
  page,
  signIn,
}) => {
  await signIn('technician')
  await openPost(page, postTitle)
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

  // While a reply is being sent, the user can start another one without a question about the first.
  await page.unroute('**/comments/create')
  await page.route('**/comments/create', route =>
    new Promise(done => setTimeout(done, 2000)).then(() => route.continue()),
  )
  await page.keyboard.press('Control+Enter')
  await commentWith(page, 'Which room?').getByRole('button', { name: 'Reply' }).click()
  await page.keyboard.type('214')
  await expect(commentWith(page, 'On my way')).toBeVisible()
  await expect(newComment(page)).toHaveText('214')

  // Sent comments stay visible, even if reloading the post never ends.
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

test('the files of a post can be opened, renamed and downloaded together; new ones can be cropped before sending', async ({
  page,
  signIn,
}) => {
  await signIn('reception')
  await openPost(page, postTitle)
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

  await attachFiles(page, [await photo('a.jpg', 'red'), await photo('b.jpg', 'blue')])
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
