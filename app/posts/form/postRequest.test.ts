import { buildDirectory, quorls } from '@/core/org/quorls.ts'
import { recipientsToJson } from '@/core/people/recipients.ts'
import { user } from '@/core/session/user.ts'
import type { PostRecord } from '@api/posts/posts.ts'
import { expect, test, vi } from 'vitest'
import { newPostForm, type PostForm } from './postForm.ts'
import {
  archiveDateFromTemplate,
  fromPost,
  savePath,
  templateArchiveDate,
  toRequest,
  type SaveContext,
} from './postRequest.ts'

// Requests always use the same date format, whatever the hotel displays.
const formats = { date: 'MM/DD/YYYY', time: 'HH:mm', datetime: 'MM/DD/YYYY HH:mm', dateonly: 'MM/DD' }
vi.mock(import('@/core/org/quorlGlobals.ts'), async original => ({
  ...(await original()),
  getDateFormat: () => ({ key: 'mdy', name: '', example: '', formats }),
}))

const group = (ID: number, isPublic: 1 | 2) => ({ ID, name: `Group ${ID}`, quorlID: 1, isPublic, meta: '' })
quorls.set(
  buildDirectory({
    quorls: [{ ID: 1, name: 'Bay', products: [] }] as never,
    users: { 5: { ID: 5, name: 'Ann' } as never },
    groups: { 7: group(7, 1) as never, 8: group(8, 2) as never },
    quorl2user: { 1: [{ userID: 5, isActivated: '1', states: '', managedBy: '' }] as never },
    group2user: { 7: [5] },
  }),
)

const timezone = 'Europe/Berlin'
const now = new Date(2026, 11, 23, 14, 30)
const past = now.getTime() / 1000 - 3600
/** Thursday, 9:00 in the hotel's time zone. */
const later = Date.UTC(2026, 11, 24, 8) / 1000
const people = [
  { recipientType: 'group', recipientID: 7 },
  { recipientType: 'user', recipientID: 5 },
] as PostRecord['recipients']

const post = (more: Partial<PostRecord>) =>
  ({
    ID: 3,
    quorlID: 1,
    itemType: 'handover',
    title: 'Pool',
    text: '<p>Closed</p>',
    readPublic: 0,
    recipientEdit: 1,
    tags: 'early,daily',
    createTime: past,
    recipients: people,
    additionalReaders: [{ recipientType: 'group', recipientID: 7 }],
    deactivate: '',
    ...more,
  }) as PostRecord

const common = { public: 0, title: 'Pool', text: '<p>Closed</p>', quorlID: 1, recipientEdit: true, tags: 'early,daily' }

test.each<[what: string, post: Partial<PostRecord>, request: object]>([
  [
    'a published handover',
    {},
    {
      recipients: [5],
      groupRecipients: [7],
      groupsAllowed: [7],
      publishTime: 'publication',
      deactivate: '',
      silent: false,
    },
  ],
  [
    'a handover for everybody still has recipients',
    { readPublic: 2 },
    { public: 2, recipients: [5], groupRecipients: [7] },
  ],
  [
    'a scheduled handover with an archive date',
    { createTime: later, isPlanned: true, deactivate: 'datetime', deactivateOn: later + 60 },
    { publishTime: 'datetime', publishDate: `@${later}`, deactivate: 'datetime', deactivateDate: `@${later + 60}` },
  ],
  [
    'a handover that is published according to the server, whose clock is ahead',
    { createTime: later },
    { publishTime: 'publication' },
  ],
  [
    'news with times in the hotel’s time zone',
    { itemType: 'news', createTime: later, isPlanned: true, deactivate: 'datetime', deactivateOn: later + 60 },
    {
      recipients: [],
      groupRecipients: [7],
      publishTime: 'datetime',
      publishDate: '24.12.2026 09:00',
      deactivateDate: '24.12.2026 09:01',
    },
  ],
  ['news for everybody have no recipients', { itemType: 'news', readPublic: 2 }, { public: 2, groupRecipients: [] }],
  [
    'news whose groups are gone don’t become public',
    { itemType: 'news', recipients: [{ recipientType: 'group', recipientID: 8 }] },
    { public: 0, groupRecipients: [] },
  ],
  [
    'archived after days and hours',
    { deactivate: 'time', deactivateTime: 2.25 },
    { deactivate: 'time', deactivateTime: 2.25 },
  ],
  [
    'archived after comments',
    { deactivate: 'activity', deactivateActivity: 4 },
    { deactivate: 'activity', deactivateActivity: 4 },
  ],
  ['an idea', { itemType: 'idea' }, { ideaID: 3, chosenCategoryName: 'Rooms', recipients: [5], groupRecipients: [7] }],
])('saving without changes sends the same values: %s', (_, more, request) => {
  const one = post(more)
  const context: SaveContext = { kind: one.itemType, quorlID: 1, changed: 3, ticket: null, timezone }
  const sent = toRequest(fromPost(one, 'Rooms', now), context)
  expect(sent).toMatchObject({ ...common, ...request })
  expect('publishTime' in sent).toBe(one.itemType === 'handover' || 'publishTime' in request)
})

test.each<[what: string, form: Partial<PostForm>, context: Partial<SaveContext>, request: object]>([
  ['new news', { public: 2 }, {}, { public: 2, publishTime: 'now', ticket: null, templateID: null, silent: false }],
  ['without notifications', { notifies: false }, {}, { silent: true }],
  ['a new idea has no ID', {}, { kind: 'idea' }, { ideaID: null, chosenCategoryName: null }],
  [
    'a draft keeps its publishing time',
    { publishTime: 'datetime', createTime: later },
    { role: 'draft', isCopy: true },
    { type: 'TEMPLATE', isDraft: true, createFromNews: true, publishDate: '24.12.2026 09:00' },
  ],
  [
    'a template has no publishing time',
    { publishTime: 'datetime', createTime: later },
    { role: 'template' },
    { type: 'TEMPLATE', isDraft: false, publishTime: 'now' },
  ],
])('%s', (_, form, context, request) => {
  const all: SaveContext = { kind: 'news', quorlID: 1, ticket: null, timezone, ...context }
  expect(toRequest({ ...newPostForm(now), ...form }, all)).toMatchObject(request)
})

test("leaves out hidden groups, but keeps groups that this device doesn't know yet", () => {
  const rows = [8, 9].map(recipientID => ({ recipientType: 'group' as const, recipientID }))
  const { recipientList } = fromPost(post({ recipients: [...rows, ...people] }), null, now)
  expect(recipientsToJson(recipientList)).toEqual({ user: [5], group: [9, 7] })
})

test('a template stores its archive date relative to the day of use, and each kind has its own path', () => {
  const end = new Date(2026, 11, 26, 18).getTime() / 1000
  const options = templateArchiveDate({ ...newPostForm(now), deactivate: 'datetime', deactivateOn: end }, now)
  const nextYear = new Date(2027, 5, 1, 7)
  const deactivateOn = new Date(2027, 5, 4, 18).getTime() / 1000
  expect(archiveDateFromTemplate(options, nextYear)).toEqual({ deactivate: 'datetime', deactivateOn })
  expect([savePath('news'), savePath('handover', 3)]).toEqual(['news/create', 'handover/change/3'])
  expect(savePath('idea', 3)).toBe('ideas/save')
})

test("users without access to the member list don't remove recipients by editing a post", () => {
  user.set({ ID: 5 } as never)
  quorls.get()![1]!.users[5]!.states = ['noMembers']
  const { recipientList } = fromPost(post({ recipients: [{ recipientType: 'user', recipientID: 6 }] }), null, now)
  expect(recipientList).toMatchObject([{ type: 'user', ID: 6 }])
})
