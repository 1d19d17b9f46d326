import { buildDirectory, quorls } from '@/core/org/quorls.ts'
import type { SelectedEntry } from '@/core/people/recipients.ts'
import type { ArticleRecord, ArticleVersion } from '@api/posts/articles.ts'
import { expect, test } from 'vitest'
import { consequencesOf, newArticleForm, type ArticleForm } from './articleForm.ts'
import { fromArticle, toRequest } from './articleRequest.ts'

const person = (ID: number, name: string): SelectedEntry => ({ type: 'user', ID, name })
const [ann, ben] = [person(5, 'Ann'), person(6, 'Ben')]
quorls.set(
  buildDirectory({
    quorls: [{ ID: 1, name: 'Bay', products: [] }] as never,
    users: { 5: ann as never, 6: ben as never },
    groups: {},
    quorl2user: { 1: [5, 6].map(userID => ({ userID, isActivated: '1', states: '', managedBy: '' })) as never },
    group2user: {},
  }),
)

test.each<[what: string, before: Partial<ArticleForm>, change: Partial<ArticleForm>, next: Partial<ArticleForm>]>([
  ['limiting the readers also limits the editors', {}, { readBase: 2 }, { editBase: 2 }],
  [
    'if not everybody may read, not everybody is notified',
    { notifies: 'everyone' },
    { readBase: 3 },
    { editBase: 3, notifies: 'individualSelection' },
  ],
  ['allowing more editors also allows more readers', { readBase: 2, editBase: 2 }, { editBase: 5 }, { readBase: 5 }],
  [
    'editors and notified users become readers',
    { readers: [ann] },
    { editors: [ann, ben], notified: [ben] },
    { readers: [ann, ben] },
  ],
  [
    'users who are no longer readers neither edit nor are notified',
    { readers: [ann, ben], editors: [ann, ben], notified: [ben] },
    { readers: [ann] },
    { editors: [ann], notified: [] },
  ],
  ['changing the title changes nothing else', { readers: [ann] }, { title: 'Pool' }, {}],
])('%s', (_what, before, change, next) => {
  const previous = { ...newArticleForm(), ...before }
  expect(consequencesOf({ ...previous, ...change }, previous)).toEqual(next)
})

test('saving without changes sends the same values', () => {
  const version = { title: 'Pool', text: '<p>Blue</p>', tags: 'early,daily' } as ArticleVersion
  const article = {
    quorlID: 1,
    lang: 'en',
    langGroup: 4,
    notify: ['editors', 'individualSelection'],
    recipients: [6],
    groupRecipients: [],
    reviewInterval: 30,
    rights: { read: { base: 2, user: [5, 6], group: [] }, edit: { base: 2, user: [5], group: [] } },
  } as unknown as ArticleRecord
  const context = { quorlID: 1, ticket: null, versionDeletionDays: null, changed: 9 }
  expect(toRequest(fromArticle(article, version), context)).toEqual({
    title: 'Pool',
    text: '<p>Blue</p>',
    tags: 'early,daily',
    quorlID: 1,
    lang: 'en',
    langGroup: 4,
    notify: ['editors', 'individualSelection'],
    notifyChoice: null,
    recipients: [6],
    groupRecipients: [],
    base: { read: 2, edit: 2 },
    userRights: { read: [5, 6], edit: [5] },
    groupRights: { read: [], edit: [] },
    ticket: null,
    reviewInterval: 30,
    versionDeletionDays: null,
    comments: null,
    templateID: null,
    newVersion: true,
  })
})
