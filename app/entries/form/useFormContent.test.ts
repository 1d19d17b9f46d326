import { events } from '@/core/events.ts'
import { router } from '@/core/pages/router.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { setOnline } from '@/core/requests/network.ts'
import type { Answer, Id } from '@api/common.ts'
import type { TemplateRecord } from '@api/entries/templates.ts'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createApp } from 'vue'
import { localDrafts } from '../drafts/localDrafts.ts'
import type { EntryFormKind, EntryRecord } from './entryFormKind.ts'
import { useEntryForm } from './useEntryForm.ts'

interface News {
  title: string
  text: string
}
type NewsRecord = News & EntryRecord
type NewsAnswer = Answer & { news: NewsRecord }

const newsKind: EntryFormKind<News, NewsRecord, NewsAnswer> = {
  word: () => 'news',
  lockedAs: 'news',
  filesPath: 'news/attachement',
  titles: () => ['New', 'Edit'],
  empty: { title: '', text: '' },
  fields: () => [{ name: 'title', type: 'text', label: 'Title' }],
  fillNew: ({ form }) => Promise.resolve(form.fill({ title: 'previous page', text: 'previous page' })),
  read: (ID: Id) => ajax(`news.json/${ID}`).get<NewsAnswer>(),
  entryIn: ({ news }) => ({ entry: news, files: { attachementPoolID: 0, attachements: [] } }),
  valuesOf: ({ title, text }) => ({ title, text }),
  request: () => ({ path: 'news/edit', body: {} }),
  editUrl: () => '',
}

const newsWith = (text: string) => ({ news: { ID: 5, quorlID: 1, title: text, text } })
/** In a draft of an edit, the user has changed only the title. */
const changes = { touched: ['title'], former: { title: '""' }, fileChange: { added: [], takenOff: [] } }
const allResponses: Record<string, object> = {
  'news.json/5': newsWith('saved'),
  'news.json/80': newsWith('template'),
  'news.json/90': newsWith('server draft'),
  'templates/get.json?templateID=8': { template: { ID: 8, itemID: 80, options: {} } },
  'templates/drafts.json': { drafts: { news: [{ ID: 9, itemID: 90, createTime: 1, draft: {}, options: changes }] } },
  'user/rightInfo.json': {},
}
const deletedID = 6
let responses = allResponses

beforeEach(() => {
  responses = { ...allResponses }
  ajax.setUID(7)
  events.emit('loginComplete', { isCache: true })
  router.addRoute({ path: '/news', component: {} })
  vi.stubGlobal('fetch', (url: string) => {
    const path = Object.keys(responses).find(path => url.endsWith(path))
    const headers = { 'Content-Type': 'application/json' }
    return Promise.resolve(
      new Response(JSON.stringify(path ? responses[path] : {}), { status: path ? 200 : 404, headers }),
    )
  })
  const content = {
    values: { title: 'device draft', text: 'device draft' },
    uploads: { subject: {}, ticket: null, uploaded: [], areCopies: false },
    files: [],
    ...changes,
  }
  localDrafts.put({ key: 'k', address: '/news', word: 'news', title: '', quorlID: 1, time: 1, content })
})

async function openForm(source: { changed?: Id; copied?: Id }, query: string) {
  await router.replace(`/news?${query}`)
  let entryForm!: ReturnType<typeof useEntryForm<News, NewsRecord, NewsAnswer>>
  const app = createApp({
    setup() {
      entryForm = useEntryForm({ ...newsKind, ...source })
      return () => null
    },
  })
  app.mount(document.createElement('div'))
  onTestFinished(() => app.unmount())
  await entryForm.form.whenFilled()
  return entryForm
}

test.each<[what: string, kind: { changed?: Id; copied?: Id }, query: string, title: string, text: string]>([
  ['a new entry', {}, '', 'previous page', 'previous page'],
  ['a new entry from a template', {}, 'useTemplateID=8', 'template', 'template'],
  ['a new entry with a draft on the server', {}, 'draftID=9', 'server draft', 'server draft'],
  ['a new entry with both drafts', {}, 'draftID=9&copy=k', 'device draft', 'device draft'],
  ['a copy', { copied: 5 }, '', 'saved', 'saved'],
  ['a copy with a draft', { copied: 5 }, 'copy=k', 'device draft', 'device draft'],
  ['an edit', { changed: 5 }, '', 'saved', 'saved'],
  ['an edit with a draft on the server', { changed: 5 }, 'draftID=9', 'server draft', 'saved'],
  ['an edit with both drafts', { changed: 5 }, 'draftID=9&copy=k', 'device draft', 'saved'],
  ['an edit of a deleted entry with a draft', { changed: deletedID }, 'draftID=9', 'server draft', 'server draft'],
  ['a deleted entry after a reload of the page', { changed: deletedID }, '', 'device draft', 'device draft'],
])('the form of %s shows the latest content', async (_, source, query, title, text) => {
  const { form } = await openForm(source, query)
  expect(form.values).toEqual({ title, text })
})

test.each<[what: string, options: object, text: string]>([
  ['all other fields', changes, 'template'],
  ['no filled field, if an older draft does not say what the user has typed', {}, 'server draft'],
])('a template selected in a reopened draft keeps the input, and replaces %s', async (_, options, text) => {
  responses['templates/drafts.json'] = { drafts: { news: [{ ID: 9, itemID: 90, createTime: 1, draft: {}, options }] } }
  const { form, applyTemplate } = await openForm({}, 'draftID=9')
  expect(form.changed).toBe(false)
  await applyTemplate({ ID: 8, itemID: 80, options: {} } as TemplateRecord)
  expect(form.values).toEqual({ title: 'server draft', text })
})

test('a draft on the device stays unsaved if all that the user has typed equals the default', async () => {
  const draft = localDrafts.find('k')!
  const values = { title: 'previous page', text: 'template' }
  localDrafts.put({ ...draft, content: { ...draft.content!, values } })
  const { form } = await openForm({}, 'copy=k')
  expect(form.changed).toBe(true)
})

test('if the entry is deleted before the user tries to open its draft again, the form has the whole draft', async () => {
  delete responses['templates/drafts.json']
  const { form, failure, open, isGone } = await openForm({ changed: 5 }, 'draftID=9')
  expect(failure.value).toBeDefined()

  responses = { ...allResponses }
  delete responses['news.json/5']
  await open()
  expect(isGone.value).toBe(true)
  expect(form.values).toEqual({ title: 'server draft', text: 'server draft' })
})

test('if the entry is deleted before the user has resolved a conflict, the form keeps their version', async () => {
  const { form, submit, isGone, editConflicts } = await openForm({ changed: 5 }, '')
  form.values.title = 'mine'
  const othersVersion = { ...newsWith('theirs'), editVersion: 2 }
  Object.assign(responses, { 'news/edit': { success: false, changedBy: ['Ben'] }, 'news.json/5': othersVersion })
  await submit()
  expect(editConflicts.conflicts.value).toHaveLength(1)

  delete responses['news/edit']
  delete responses['news.json/5']
  await submit()
  expect(isGone.value).toBe(true)
  expect(editConflicts.conflicts.value).toEqual([])
  expect(form.values.title).toBe('mine')
})

test('an entry still exists if saving it only fails because something in it was deleted', async () => {
  const { form, submit, isGone } = await openForm({ changed: 5 }, '')
  form.values.title = 'mine'
  await submit()
  expect(isGone.value).toBe(false)
})

test('an entry that could not be opened offline is opened as soon as there is a connection', async () => {
  const respond = globalThis.fetch
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('no network')))
  localDrafts.forget('k')
  const { form, failure, isReady } = await openForm({ changed: 5 }, '')
  expect(failure.value).toBeDefined()

  vi.stubGlobal('fetch', respond)
  setOnline(true)
  await vi.waitFor(() => expect(isReady.value).toBe(true))
  expect(form.values.title).toBe('saved')
})
