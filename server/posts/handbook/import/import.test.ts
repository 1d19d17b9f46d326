/*
 * Tests the import of uploaded HTML pages, first through the HTTP routes and then directly at the
 * functions that read a page. The first test uploads files under a ticket, starts the import with
 * that ticket and reads the new article back as another user. Downloads are mocked with a single
 * known picture, so one picture of the page arrives and the other fails. The remaining tests pass
 * small pages in memory to readPage() and decodePage().
 */
import { expect, test, vi } from 'vitest'
import { processImage } from '../../../core/pictures.ts'
import { cem, dora, fay, openHandbook } from '../fixture.ts'
import { decodePage, readPage } from './importedPage.ts'

/**
 * `plan.png?a=1&amp;b=2` gives exactly this address once `&amp;` is decoded and the result is
 * resolved against `fileUrl`.
 */
const address = 'https://wiki.example/files/plan.png?a=1&b=2'

// Vitest hoists this call above the imports, so `address` and processImage() may only be used
// inside the function, which runs later.
vi.mock(import('../../../core/sending/outboundHttp.ts'), () => ({
  fetchPublicUrl: async (wanted: string) => {
    if (wanted !== address) throw new Error('Not outside')
    const plain = { width: 2, height: 2, channels: 3 as const, background: '#fff' }
    return processImage(Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="2" height="2"/>'), picture =>
      picture.flatten(plain).png().toBuffer(),
    )
  },
}))

test('creates an article from each page, once, with the pictures that can be loaded', async () => {
  const { categories, call, read } = await openHandbook()
  const page = `<!doctype html><html><head><title>Pool &amp; sauna</title><style>p {}</style></head><body>
    <p onclick="x()">See <a href="../rules.html?a=1&amp;b=2">the rules</a></p>
    <img src="plan.png?a=1&amp;b=2"><img src="http://10.0.0.1/secret.png"></body></html>`
  async function upload(...files: string[]): Promise<string> {
    const { ticket } = await call(dora, 'article/attachement/getTicket', {})
    const baseMedia = files.map((file, hash) => ({
      type: 'text',
      format: 'html',
      baseData: Buffer.from(file).toString('base64'),
      hash,
    }))
    await call(dora, 'article/attachement/uploadBase64', { ticket, baseMedia })
    return ticket
  }
  const ticket = await upload(page)
  const wish = { url: 'https://wiki.example/pool/', fileUrl: 'https://wiki.example/files/', quorlID: 1, ticket }
  const start = (who: number, fields = {}) =>
    call(who, 'handbook/import/articles', { ...wish, categoryID: categories.kitchen, ...fields })
  // The first two requests differ from the successful one below only in the user, the third only
  // in its address, which isn't http(s).
  expect([
    (await start(fay)).success,
    (await start(cem)).success,
    (await start(dora, { url: 'file:///etc' })).success,
  ]).toEqual([false, false, false])
  expect(await start(dora, { ticket: await upload(page, 'no page') })).toMatchObject({
    error: expect.stringContaining('HTML files'),
  })
  expect(await start(dora)).toEqual({ success: true, created: 1, waiting: 0, missing: 1 })
  // Ticket and file are the same as before, so the page is skipped. `created` counts the uploaded
  // files and wouldn't show that, but the list below does.
  expect((await start(dora)).success).toBe(true)

  const { results } = await call(fay, 'handbook.json', { categoryID: categories.kitchen })
  expect(results).toHaveLength(1)
  const { curentVersion } = (await read(fay, results[0].ID)).article
  expect(curentVersion).toMatchObject({ title: 'Pool & sauna', attachements: [{ role: 'image', title: 'plan.png' }] })
  expect(curentVersion.text).toContain('<p>See <a href="https://wiki.example/rules.html?a=1&amp;b=2">')
  expect(curentVersion.text).toContain(`<img src="/${curentVersion.attachements[0]!.fileName}"`)
  // A picture that couldn't be stored becomes a link with its file name as the text.
  expect(curentVersion.text).toContain('<a href="http://10.0.0.1/secret.png">secret.png</a>')
})

test('finds the text of a page in any markup, in linear time', () => {
  expect(
    readPage('<html><head><title> Pool </title></head><body class="a"><h1>x</h1></body></html>', 'a.html'),
  ).toEqual({
    title: 'Pool',
    text: '<h1>x</h1>',
  })
  // Without a body tag, the text is the whole markup, and the headline serves as the title.
  expect(readPage('<h1>Pool</h1><p>x', 'a.html')).toEqual({ title: 'Pool', text: '<h1>Pool</h1><p>x' })
  // There is nothing to compare here: a search that starts again at every unclosed tag would take
  // quadratic time and run into the timeout.
  for (const part of ['<head ', '<body ', '</body ', '<title>']) readPage(part.repeat(150_000), 'a.html')
})

// `latin1` writes one byte per character, so `\xB3` becomes the byte B3, which is ł in ISO-8859-2
// but ³ in Latin-1. The last row names windows-1252 but contains UTF-8, which must win.
test.each<[what: string, page: string, charset: 'utf8' | 'latin1', text: string]>([
  [
    'by its charset',
    '<meta http-equiv=Content-Type content="text/html; charset=windows-1252">K\xFCche',
    'latin1',
    'Küche',
  ],
  ['in a charset of another country', '<meta charset="iso-8859-2">\xB3', 'latin1', 'ł'],
  ['without a charset', 'K\xFCche \x80', 'latin1', 'Küche €'],
  ['with a wrong charset', '<meta charset="utf-8">K\xFCche', 'latin1', 'Küche'],
  ['with an unknown charset', '<meta charset="x-word">K\xFCche', 'latin1', 'Küche'],
  ['saved again as UTF-8', '<meta charset="windows-1252">Küche', 'utf8', 'Küche'],
])('decodes an older page %s', (_what, page, charset, text) => {
  expect(decodePage(Buffer.from(page, charset)).replace(/<.*>/, '')).toBe(text)
})
