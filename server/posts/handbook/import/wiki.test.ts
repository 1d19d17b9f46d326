/*
 * Tests the wiki import through the HTTP routes, with a mock in place of the network. The mock
 * records requests in `asked` and replies with whatever `answer` returns at that moment, so a test
 * has to set `answer` before it imports. The first test takes two articles through edits, approval
 * and removal from the wiki, and each step relies on the versions left by the one before. The
 * second checks the error messages and which hosts receive the key.
 */
import { expect, test, vi } from 'vitest'
import type { ListedArticle } from '../../../../api/posts/articles.ts'
import { UnexpectedStatus } from '../../../core/sending/outboundHttp.ts'
import { ann, ben, dora, fay, openHandbook } from '../fixture.ts'

const key = 'key of the wiki'
const asked: { address: string; headers?: object }[] = []
let answer: () => string

// The rest of the module stays real, so that the UnexpectedStatus thrown below is the class that
// wiki.ts checks with `instanceof`.
vi.mock(import('../../../core/sending/outboundHttp.ts'), async original => ({
  ...(await original()),
  fetchPublicUrl: async (address: string, _limit: number, { headers }: { headers?: object } = {}) => {
    asked.push({ address, headers })
    // Pictures get this same JSON as their content, since the tests look at the requests for them
    // and not at the stored files.
    return Buffer.from(answer())
  },
}))

const page = (id: string, title: string, html = `<p>${title}</p>`) => ({ id, title, html, url: `/${id}` })
const wikiSays = (...pages: object[]) => (answer = () => JSON.stringify({ pages }))

async function openWiki() {
  const handbook = await openHandbook()
  const { app, categories, call } = handbook
  Object.assign(app.settings, { wikiUrl: 'https://wiki.example/pages', wikiKey: key })
  app.db.run(`UPDATE quorls SET products = '["confluenceArticlesImport"]'`)
  const wish = { quorlID: 1, categoryID: categories.kitchen, tag: 'food', brand: '' }
  return {
    ...handbook,
    bring: (who: number, fields: object = {}) =>
      call(who, 'handbook/import/confluenceArticles', { ...wish, ...fields }),
    update: (who: number) =>
      call(who, 'handbook/import/confluenceArticlesUpdate', { quorlID: 1, category: categories.kitchen }),
    titles: async (who: number): Promise<string[]> =>
      (await call(who, 'handbook.json', { categoryID: categories.kitchen })).results.map(
        ({ curentVersion }: ListedArticle) => curentVersion.title,
      ),
  }
}

test('an import adds versions to approved articles, and overwrites nothing', async () => {
  const { app, categories, call, read, change, bring, update, titles } = await openWiki()
  wikiSays(page('a', 'Bread', '<p onclick="x()">Bread<script>1</script></p>'), page('b', 'Wine'))
  expect(await bring(dora)).toMatchObject({ created: 2, changed: 0, waiting: 0, left: [] })
  // Title, markup and address give the same digest as before, so no version is added.
  expect(await bring(dora)).toMatchObject({ created: 0, changed: 0 })
  const { results } = await call(fay, 'handbook.json', { categoryID: categories.kitchen })
  const [bread, wine]: number[] = results.map(({ ID }: ListedArticle) => ID)
  const textFor = async (who: number) => (await read(who, bread!)).article.curentVersion.text
  expect(await textFor(fay)).toBe('<p>Bread</p>')

  // An edit by a user leaves the stored digest alone. The next update therefore compares the wiki
  // only with its own earlier content.
  await change(dora, bread!, 'Bread', { text: '<p>Ours</p>' })
  // Page `c` was never imported into this category, and an update must not add it, hence `created:
  // 0` below.
  wikiSays(page('a', 'Bread', '<p>Fresh bread</p>'), page('b', 'Wine'), page('c', 'Never asked for'))
  expect(await update(dora)).toMatchObject({ created: 0, changed: 1 })
  expect(await textFor(fay)).toBe('<p>Fresh bread</p>')
  const versions = app.db.all('SELECT version, text FROM articleVersions WHERE articleID = ? ORDER BY ID', bread!)
  expect(versions).toEqual([
    { version: 1, text: '<p>Bread</p>' },
    { version: 2, text: '<p>Ours</p>' },
    { version: 3, text: '<p>Fresh bread</p>' },
  ])

  // If a category requires approval, imported versions need it, too.
  const approvalBy = { user: [ben], group: [] }
  // Ben has to approve from now on, so Dora's update waits: Fay still gets the previous text, and
  // Ben sees the pending one.
  const rule = { categoryID: categories.kitchen, name: 'Kitchen', approvalSetting: 1, approvalBy }
  await call(ann, 'handbook/changeCategory', rule)
  wikiSays(page('a', 'Bread', '<p>Old bread</p>'), page('b', 'Wine'))
  expect(await update(dora)).toMatchObject({ changed: 1, waiting: 1 })
  expect([await textFor(fay), (await read(fay, bread!)).article.pendingVersion]).toEqual(['<p>Fresh bread</p>', null])
  expect((await read(ben, bread!)).article.pendingVersion!.text).toBe('<p>Old bread</p>')
  await call(ben, 'article/approveArticle', { articleID: bread, approval: false })
  // This text equals the published one but still counts as changed, because the digest was
  // replaced when the declined version was saved.
  wikiSays(page('a', 'Bread', '<p>Fresh bread</p>'), page('b', 'Wine'))
  expect(await update(ben)).toMatchObject({ changed: 1, waiting: 0 })
  // The pending changes of a colleague aren't overwritten.
  await change(dora, wine!, 'Wine', { text: '<p>Hers</p>', tags: 'cellar' })
  // Page `a` is gone from the answer and counts as inactive. Wine is left because its pending
  // version was written by Dora and didn't come from the wiki.
  wikiSays(page('b', 'Wine', '<p>Theirs</p>'))
  expect(await update(ben)).toMatchObject({ changed: 0, left: ['Wine'], inactive: 1 })
  expect((await read(ben, wine!)).article.pendingVersion!.text).toBe('<p>Hers</p>')
  await call(ben, 'article/approveArticle', { articleID: wine, approval: false })
  // Once declined, the version of a colleague no longer blocks the import.
  expect(await update(ben)).toMatchObject({ changed: 1, left: [] })
  // The tag `cellar` isn't taken over: storePage() passes over a colleague's declined version and
  // uses the tags of the current one.
  expect((await read(fay, wine!)).article.curentVersion).toMatchObject({ text: '<p>Theirs</p>', tags: '' })

  const place = { quorlID: 1, category: categories.kitchen }
  const { inactiveList } = await call(dora, 'handbook/inactive/confluenceArticles', place)
  expect(inactiveList).toMatchObject([{ ID: bread, isInactive: true }])
  const found = async () => (await call(fay, 'sphinxSearch.json', { q: 'fresh bread', type: 4 })).results.length
  // The removed page disappears from the list and the search, although its article still exists.
  expect([await titles(fay), await found()]).toEqual([['Wine'], 0])
  // Dora may import pages, but not change this setting. When Ann does, the article returns to both
  // without another import.
  expect((await call(dora, 'handbook/show/confluenceArticles', { quorlID: 1, showInactive: 'Y' })).success).toBe(false)
  await call(ann, 'handbook/show/confluenceArticles', { quorlID: 1, showInactive: 'Y' })
  expect([await titles(fay), await found()]).toEqual([['Bread', 'Wine'], 1])
})

test('says why an import has failed, and never reveals the key', async () => {
  const { app, log, categories, call, bring, titles } = await openWiki()
  // Logs as much as possible, so that the search for the key at the end covers detailed messages,
  // too.
  app.log.level = 'trace'
  // Sets the answer first, then imports and returns the error message.
  const fails = async (says: () => string) => ((answer = says), (await bring(dora)).error)
  const refuse = (status: number) => () => {
    throw new UnexpectedStatus(status)
  }
  expect(await fails(refuse(401))).toMatch('is blocking this server')
  expect(await fails(refuse(500))).toMatch('can’t be reached')
  // The first answer is cut off and isn't JSON. The second can be parsed, but its page has a
  // number as ID and lacks the other fields. An empty list is valid and leads to a different
  // error.
  expect(await fails(() => '{"pages":[{"id"')).toMatch('can’t be read')
  expect(await fails(() => '{"pages":[{"id":1}]}')).toMatch('can’t be read')
  expect(await fails(() => '{"pages":[]}')).toBe('notFound')

  wikiSays(page('a', 'Bread', '<p><img src="https://elsewhere.example/a.png"><img src="/a.png"></p>'))
  expect((await bring(fay)).success).toBe(false)
  expect((await bring(dora, { categoryID: categories.park })).success).toBe(false)
  // Neither the failed imports nor the refused ones have left an article behind.
  expect(await titles(dora)).toEqual([])
  // Forgets the earlier requests, so that the comparison below sees those of one import.
  asked.length = 0
  expect((await bring(dora)).success).toBe(true)
  const authorization = `Bearer ${key}`
  // The list of pages comes first, then the pictures in the order of the markup. The empty brand
  // is left out of the address, and the key goes to the wiki's own origin but not to the other
  // host.
  expect(asked).toEqual([
    { address: 'https://wiki.example/pages?tag=food', headers: { authorization } },
    { address: 'https://elsewhere.example/a.png', headers: undefined },
    { address: 'https://wiki.example/a.png', headers: { authorization } },
  ])
  const counts = await call(dora, 'handbook/import/confluenceArticlesCountDetails', { quorlID: 1 })
  expect(counts.importedDataCount).toEqual([
    { categoryID: categories.kitchen, tags: ['food'], articles: 1, inactive: 0 },
  ])
  // Shows that the log was recorded at all, without which the next check would prove nothing.
  expect(log.join()).toContain('confluenceArticles')
  expect(log.join() + JSON.stringify(counts)).not.toContain(key)
})
