import type { AttachmentRecord } from '@api/entries/attachments.ts'
import { expect, it } from 'vitest'
import { visibleFiles, splitTitle } from './fileOrder.ts'

const list = [
  { ID: 3, title: 'file10.png' },
  { ID: '20', title: 'FILE2.png' },
  { ID: 5, title: 'archive', hidden: '0', doNotShow: false },
  { ID: 6, title: 'not here', hidden: '1' },
  { ID: 7, title: 'not here', doNotShow: 1 },
] as AttachmentRecord[]

it.each([
  [undefined, [3, 5, '20']],
  ['ID_desc', ['20', 5, 3]],
  ['natural', [5, '20', 3]],
  ['natural_desc', [3, '20', 5]],
])('sorts visible files by %s', (sort, ids) => {
  expect(visibleFiles(list, sort).map(file => file.ID)).toEqual(ids)
  expect(list[0]!.ID).toBe(3)
})

it.each([
  ['report.final.pdf', 'report.final', '.pdf'],
  ['minutes', 'minutes', ''],
])('splits %s into name and extension', (title, name, ending) => {
  expect(splitTitle(title)).toEqual({ name, ending })
})
