import type { AttachmentRecord } from '@api/entries/attachments.ts'
import type { DraftRecord, TemplateOptions } from '@api/entries/templates.ts'
import { expect, test } from 'vitest'
import { baseVersionOf, changedValuesIn, changesInDraft, type DraftChanges } from './draftChanges.ts'

const filesNamed = (...names: string[]) => ({
  attachementPoolID: 1,
  attachements: names.map(fileName => ({ fileName, role: '' }) as AttachmentRecord),
})
/** The entry after Ben has changed its text. */
const saved = {
  values: { title: 'Tap', text: 'Ben’s text' },
  editVersion: 2,
  found: { files: filesNamed('tap.jpg', 'sink.jpg') },
}

test.each<[what: string, changes: DraftChanges, restored: object, base: object]>([
  [
    'restores only what the user has changed, based on the version that they knew',
    { touched: ['title'], former: { title: '"Old tap"' }, editVersion: 1 },
    { title: 'Ann’s title' },
    { values: { title: 'Old tap', text: 'Ben’s text' }, editVersion: 1 },
  ],
  [
    'does not know a previous value that was too long for the draft',
    { touched: ['title'], former: {}, editVersion: 1 },
    { title: 'Ann’s title' },
    { values: { text: 'Ben’s text' }, editVersion: 1 },
  ],
  [
    'restores everything if an older draft does not say what has changed',
    {},
    { title: 'Ann’s title', text: 'Old text' },
    { values: {}, editVersion: 2 },
  ],
])('the draft of an edit %s', (_, changes, restored, base) => {
  const changedValues = changedValuesIn({ title: 'Ann’s title', text: 'Old text' }, changes)
  expect(changedValues).toEqual(restored)
  const { values, editVersion } = baseVersionOf(saved, changedValues, changes)
  expect({ values, editVersion }).toEqual(base)
})

const fileChange = { added: ['leak.jpg'], takenOff: [] }
test.each<[what: string, options: TemplateOptions, lastChange: number, changes: object]>([
  ['contains its version and files', { editVersion: 1, fileChange }, 50, { editVersion: 1, fileChange }],
  [
    'is compared with the entry if an older app has saved it',
    {},
    50,
    { editVersion: 2, fileChange: { added: ['leak.jpg'], takenOff: ['sink.jpg'] } },
  ],
  [
    'is outdated, and loses no file, if the entry has changed since an older app has saved it',
    {},
    150,
    { editVersion: 0, fileChange: { added: ['tap.jpg', 'leak.jpg'], takenOff: [] } },
  ],
])('a draft on the server %s', (_, options, originalLastChange, changes) => {
  const record = { createTime: 100, options, draft: { originalLastChange } } as DraftRecord
  expect(changesInDraft(record, filesNamed('tap.jpg', 'leak.jpg'), saved)).toMatchObject(changes)
})
