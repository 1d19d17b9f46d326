import type { Locator, Page } from '@playwright/test'
import { expectAccessible } from './accessibility.ts'
import { expect, test } from './test.ts'

interface Post {
  news: { text: string; commentPool: { threads: { comments: Record<string, { text: string }> }[] } }
}

const post = 2

// Block the service worker: these tests read and change the requests between app and server.
test.use({ serviceWorkers: 'block' })
// The page may still be loading something when a test ends.
test.afterEach(({ page }) => page.unrouteAll({ behavior: 'ignoreErrors' }))

/**
 * Opens a post after editing the server's response with `change`. So the post can contain HTML that the server would
 * have removed.
 */
async function openPost(page: Page, change: (answer: Post) => void) {
  await page.route(`**/news.json/${post}*`, async route => {
    const response = await route.fetch()
    const answer = (await response.json()) as Post
    change(answer)
    await route.fulfill({ response, json: answer })
  })
  await page.goto(`/#!/news/detail/${post}`)
  await expect(page.getByRole('heading', { name: 'Fire drill' })).toBeVisible()
}

const field = (page: Page) => page.getByRole('textbox', { name: 'Comment...' })

const pasteInto = (place: Locator, markup: string) =>
  place.evaluate((element, text) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/html', text)
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }, markup)

async function paste(page: Page, markup: string) {
  await field(page).focus()
  await expect(page.getByRole('toolbar')).toBeVisible()
  await field(page).press('ControlOrMeta+End')
  await pasteInto(field(page), markup)
}

test.describe('without the Content Security Policy', () => {
  test.use({ bypassCSP: true })

  test('no text runs a script, opens a script URL or covers the page', async ({ page, signIn }) => {
    const hostile = [
      '<script>alert(1)</script><svg onload=alert(1)><g onload=alert(1)></g></svg>',
      '<img src=x onerror=alert(1)><video><source onerror=alert(1)></video><details open ontoggle=alert(1)>x</details>',
      '<a href="javascript:alert(1)">a</a><a href="java&#x0A;script:alert(1)">b</a><a href=" &#14; javascript:alert(1)">c</a>',
      '<a href="data:text/html,<script>alert(1)</script>">a</a><a href="vbscript:x">b</a>',
      '<iframe src="javascript:alert(1)"></iframe><iframe srcdoc="<script>alert(1)</script>"></iframe><object data="data:text/html,x"></object>',
      '<form action="https://evil.example"><input name=password autofocus onfocus=alert(1)><button formaction="javascript:alert(1)">OK</button></form>',
      '<style>* { display: none !important }</style><link rel=stylesheet href="data:text/css,*{display:none}"><base href="https://evil.example/">',
      '<p>A place of its own</p><div class="fullscreen z-max" style="position:fixed;inset:0;z-index:99999;background:red">x</div>',
      '<frameset onload=alert(1)>',
      '<noscript><p title="</noscript><img src=x onerror=alert(1)>">',
      '<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=1 onerror=alert(1)&gt;">',
      '<form><math><mtext></form><form><mglyph><style></math><img src onerror=alert(1)>',
      '<!--<img src="--><img src=x onerror=alert(1)//"><![><img src="]><img src=x onerror=alert(1)//">',
      '<img src="/placeholder.php?src=javascript:alert(1)"><img class=video src="javascript:alert(1)">',
      'see http://x.example/"onmouseover="alert(1) and www.x.example/<img/src=x/onerror=alert(1)>',
    ]
    const dialogs: string[] = []
    page.on('dialog', dialog => {
      dialogs.push(dialog.message())
      void dialog.dismiss()
    })
    await signIn('reception')
    await openPost(page, ({ news }) => {
      const { comments } = news.commentPool.threads[0]!
      const [sample] = Object.values(comments)
      hostile.forEach((text, at) => (comments[1000 + at] = { ...sample!, ID: 1000 + at, isReplyTo: '', text } as never))
    })
    await page.getByRole('button', { name: /older comments/ }).click()
    await expect(page.getByText('A place of its own')).toBeVisible()
    for (const text of hostile) await paste(page, text)

    const dangers = await page.locator('.rich-text').evaluateAll(texts =>
      texts
        .flatMap(text => [...text.querySelectorAll('*')])
        .filter(
          one =>
            one.matches('script, iframe, object, form, input, style, link, base, svg, math') ||
            [...one.attributes].some(
              ({ name, value }) => /^on/.test(name) || /^\s*(java|vb)script:|^data:text/i.test(value),
            ),
        )
        .map(one => one.outerHTML),
    )
    expect(dangers).toEqual([])
    expect(dialogs).toEqual([])
    // An element in the text that tries to cover the window doesn't block the page.
    await page.getByRole('button', { name: 'Back' }).click()
  })
})

test('names and titles are shown as plain text, never as HTML', async ({ page, hotel, signIn }) => {
  const name = '<b onclick=alert(1)>O\'Hara</b><img src=x onerror=alert(1)> & "Sons"'
  const quoted = `'${name.replaceAll("'", "''")}'`
  hotel.sql(`
    UPDATE users SET name = ${quoted} WHERE login = 'housekeeping';
    UPDATE posts SET title = ${quoted}, createrID = (SELECT ID FROM users WHERE login = 'housekeeping') WHERE ID = ${post};
    UPDATE attachments SET title = ${quoted};
    UPDATE taskVersions SET title = ${quoted} WHERE title = 'Tap drips'`)
  await signIn('reception')
  for (const path of ['home', 'user', 'repair', 'news', `news/detail/${post}`]) {
    await page.goto(`/#!/${path}`)
    await expect(page.getByRole('main').getByText(name).first()).toBeVisible()
  }
  await page.getByRole('button', { name: /^Attachments/ }).click()
  await expect(page.getByRole('button', { name }).first()).toBeVisible()
  await expect(page.locator('img[src=x], b[onclick]')).toHaveCount(0)
})

test('links, tables, pictures, embedded pages and links to other entries work in a text', async ({
  page,
  context,
  signIn,
}) => {
  await signIn('reception')
  const picture = `data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==`
  await openPost(page, ({ news }) => {
    news.text = `<h2>Prices</h2><table><tr><td>Thing</td><td>Price</td></tr><tr><td>Boat</td><td>1.200,50</td></tr>
      <tr><td>Towel</td><td>9,50</td></tr><tr><td>Chair</td><td>90</td></tr></table>
      <h2>More</h2><p><img src="${picture}" alt="The pool" width="80" height="80"> <a href="https://pool.example/rules">rules</a></p>
      <p><a href="/news/show/5">breakfast</a> <img src="/placeholder.php?src=https://map.example/here" width="300" height="200"></p>`
  })
  await page.getByRole('button', { name: 'Sort by Price' }).click()
  await expect(page.getByRole('row')).toContainText(['Thing', 'Towel', 'Chair', 'Boat'])

  await page.getByRole('button', { name: 'The pool' }).click()
  await expect(page.getByRole('dialog', { name: 'Pictures' }).getByRole('img')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toBeHidden()
  await expectAccessible(page, 'article')

  const frame = page.getByTitle('https://map.example')
  await expect(frame).toHaveCount(0)
  await page.getByRole('checkbox', { name: 'Don’t ask again for https://map.example' }).click()
  await page.getByRole('button', { name: 'Load content' }).click()
  await expect(frame).toBeVisible()

  await page.getByRole('link', { name: 'rules' }).click()
  const warning = page.getByRole('dialog', { name: 'Warning!' })
  await warning.getByRole('checkbox').click()
  const opened = context.waitForEvent('page')
  await warning.getByRole('button', { name: 'Continue' }).click()
  await (await opened).close()

  await page.reload()
  await expect(frame).toBeVisible()
  const nextPage = context.waitForEvent('page')
  await page.getByRole('link', { name: 'rules' }).click()
  await (await nextPage).close()

  await page.getByRole('link', { name: 'breakfast' }).click()
  await expect(page).toHaveURL(/news\/detail\/5$/)
})

test('a long text is rendered completely, and its table of contents jumps to the end', async ({ page, signIn }) => {
  await signIn('reception')
  const floors = Array.from({ length: 400 }, (_, floor) => `<h2>Floor ${floor + 1}</h2><p>Check the <b>hoses</b>.</p>`)
  await openPost(page, ({ news }) => void (news.text = floors.join('')))
  await page.getByRole('button', { name: 'Floor 400' }).click()
  const last = page.getByRole('heading', { name: 'Floor 400' })
  await expect(last).toBeInViewport()
  await expect(last).toBeFocused()
  await expect(page.getByRole('heading', { name: /^Floor/ })).toHaveText(floors.map((_, floor) => `Floor ${floor + 1}`))
})

test('an address with a heading opens the text at this heading', async ({ page, signIn }) => {
  // Safari doesn't adjust the scroll position when the table of contents is inserted above.
  await page.addInitScript(() => {
    const styles = new CSSStyleSheet()
    styles.replaceSync('* { overflow-anchor: none }')
    document.adoptedStyleSheets = [styles]
  })
  await signIn('reception')
  const floors = Array.from({ length: 60 }, (_, floor) => `<h2>Floor ${floor + 1}</h2><p>Check the hoses.</p>`)
  await openPost(page, ({ news }) => void (news.text = floors.join('')))
  await page.goto('/#!/home')
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()
  await page.goto(`/#!/news/detail/${post}#h30`)
  await expect(page.getByRole('heading', { name: 'Floor 30' })).toBeInViewport()
  await page.reload()
  await expect(page.getByRole('heading', { name: 'Floor 30' })).toBeInViewport()
})

test('text pasted from office programs is cleaned, and keeps its lists and tables', async ({ page, signIn }) => {
  await signIn('reception')
  await openPost(page, () => undefined)
  await paste(
    page,
    `<html xmlns:o="urn:schemas-microsoft-com:office:office"><head><style><!-- .MsoNormal {font-size:11pt} .loud {font-weight:700;color:red} --></style></head>
     <body><p class=MsoNormal style="margin:0cm">Please <span class=loud>smile</span><o:p></o:p></p>
     <p class=MsoListParagraph style='mso-list:l0 level1 lfo1'><span style='mso-list:Ignore'>·<span>&nbsp; </span></span>Keys</p>
     <p class=MsoListParagraph style='mso-list:l0 level2 lfo1'><span style='mso-list:Ignore'>o<span>&nbsp; </span></span>Spare key</p><p class=MsoNormal>Rooms:<img src="data:image/gif;base64,%"></p></body></html>`,
  )
  await expect(page.getByText('Some pictures could not be pasted.')).toBeVisible()
  await paste(
    page,
    `<html xmlns:x="urn:schemas-microsoft-com:office:excel"><head><style>td {color:black} .xl65 {background:yellow}</style></head>
     <body><table width=192><col width=64><tr height=19><td class=xl65 height=19>Room</td><td>State</td></tr></table></body></html>`,
  )
  const sent = page.waitForRequest('**/news/comments/create')
  await page.getByRole('button', { name: 'Comment', exact: true }).click()
  expect(((await sent).postDataJSON() as { text: string }).text).toBe(
    '<p>Please <strong><span style="color: red;">smile</span></strong></p><ul><li>Keys<ul><li>Spare key</li></ul></li></ul><p>Rooms:</p>' +
      '<table class="frames"><tbody><tr><td style="background-color: yellow;">Room</td><td>State</td></tr></tbody></table>',
  )
  await expect(page.getByRole('cell', { name: 'Room' })).toBeVisible()
})

test('HTML that was not edited is saved unchanged', async ({ page, signIn }) => {
  const untouched =
    '<div align="center"><font color="#ff0000" face="Arial">Red</font></div>\n' +
    '<table class="frames"><caption>Stairs</caption><colgroup><col width="50"></colgroup><thead><tr><th>Floor</th></tr></thead>' +
    '<tbody><tr><td style="color:red">1<br></td></tr></tbody></table>\n<ul><li><p>a</p></li></ul>'
  await signIn('reception')
  await openPost(page, ({ news }) => {
    const [ownComment] = Object.values(news.commentPool.threads[0]!.comments)
    ownComment!.text = `${untouched}<p>The end</p>`
  })
  await page.getByRole('button', { name: 'Comment options' }).first().click()
  await page.getByRole('menuitem', { name: 'Edit' }).click()
  await field(page).press('ControlOrMeta+End')
  await page.keyboard.type(' is near')
  const sent = page.waitForRequest('**/news/comments/saveComment')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  expect(((await sent).postDataJSON() as { text: string }).text).toBe(`${untouched}<p>The end is near</p>`)
})

test('a text that is copied into another entry keeps its pictures and files, for all who read it', async ({
  page,
  context,
  browser,
  baseURL,
  hotel,
  signIn,
}) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  hotel.sql(`UPDATE posts SET text = text || '<p><a href="' || (
    SELECT substr(text, instr(text, '/uploads/'), 55) FROM posts WHERE ID = 6) || '">the manual</a></p>' WHERE ID = 6`)
  await signIn('manager')
  await page.goto('/#!/news/detail/6')
  const read = page.locator('.rich-text').filter({ hasText: 'the manual' })
  await expect(read.locator('img')).toBeVisible()
  await read.evaluate(text => getSelection()!.selectAllChildren(text))
  await page.keyboard.press('ControlOrMeta+c')

  await page.goto('/#!/news/create/1')
  const text = page.getByRole('textbox', { name: 'Text' })
  await text.click()
  await expect(page.getByRole('toolbar')).toBeVisible()
  await page.keyboard.press('ControlOrMeta+v')
  await expect(page.getByRole('list', { name: 'Attachments' }).getByRole('listitem')).toHaveCount(1)
  // Cutting and pasting inside a form keeps the files, too.
  await page.keyboard.press('ControlOrMeta+a')
  await page.keyboard.press('ControlOrMeta+x')
  await page.keyboard.press('ControlOrMeta+v')
  await page.getByLabel('Title').fill('Copied')
  await page.getByRole('radio', { name: 'Everybody in the hotel' }).click()
  await page.getByRole('button', { name: 'Send' }).click()
  await expect(page.getByRole('heading', { name: 'Copied' })).toBeVisible()

  const other = await (await browser.newContext({ baseURL })).newPage()
  await signIn('reception', '/', other)
  await other.goto('/#!/news')
  await other.getByRole('link', { name: /Copied/ }).click()
  const picture = other.locator('.rich-text img')
  await expect(picture).toHaveCount(1)
  await expect.poll(() => picture.evaluate(image => (image as HTMLImageElement).naturalWidth)).toBeGreaterThan(0)
})

test("text entered before the editor has loaded is kept: a word composed by the phone's keyboard, and a list", async ({
  page,
  signIn,
}) => {
  await signIn('reception')
  let fetchEditor = () => {}
  const wanted = new Promise<void>(done => (fetchEditor = done))
  await page.route(/EditorField.*js/, async route => {
    await wanted
    await route.continue()
  })
  await page.goto(`/#!/news/detail/${post}`)
  const plain = page.getByPlaceholder('Comment...')
  await plain.focus()
  const keyboard = await page.context().newCDPSession(page)
  const compose = (text: string) =>
    keyboard.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  await compose('Hel')
  await pasteInto(plain, '<p>, bring:</p><ul><li>Towels</li></ul>')
  fetchEditor()
  await expect(page.locator('.ProseMirror')).toBeAttached()
  await compose('Hello')
  await keyboard.send('Input.insertText', { text: 'Hello' })
  await expect(plain).toBeHidden()
  await expect(field(page)).toHaveText('Hello, bring:Towels')
  await expect(field(page).getByRole('listitem')).toHaveText('Towels')
})

test('if the editor fails to load, a sent comment is still cleared from its field', async ({ page, signIn }) => {
  await signIn('housekeeping')
  await page.route(/EditorField.*js/, route => route.abort())
  await openPost(page, () => undefined)
  const send = async (words: string) => {
    await field(page).pressSequentially(words)
    await page.getByRole('button', { name: 'Comment', exact: true }).click()
    await expect(page.getByRole('article').filter({ hasText: words })).toBeVisible()
    await expect(field(page)).toHaveValue('')
  }
  await send('Which door?')
  await send('The one by the lift')
})

test('a draft is shown once the editor has loaded, even if that failed at first', async ({ page, signIn }) => {
  await signIn('housekeeping')
  await openPost(page, () => undefined)
  await field(page).pressSequentially('Which door?')
  await page.route(/EditorField.*js/, route => route.abort(), { times: 2 })
  await page.reload()
  await expect(field(page)).toHaveText('Which door?')
})
