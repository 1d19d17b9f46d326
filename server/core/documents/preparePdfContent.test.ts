import type { Content } from 'pdfmake/interfaces.js'
import { expect, test } from 'vitest'
import { preparePdfContent } from './preparePdfContent.ts'

const han = (text: string) => ({ text, font: 'Noto' })

test.for<[what: string, content: Content, printed: object]>([
  ['names in several scripts', 'Άννα, 山田, ანა', { text: [{ text: 'Άννα, ' }, han('山田'), { text: ', ანა' }] }],
  ['an emoji', 'Done 👍🏽!', { text: [{ text: 'Done ' }, { text: '👍🏽', font: 'Emoji' }, { text: '!' }] }],
  [
    'a word with its own style',
    { text: ['an ', { text: 'ア', bold: true }] },
    { text: ['an ', { ...han('ア'), bold: true }] },
  ],
  ['columns', { columns: [{ stack: ['さくら'] }] }, { columns: [{ stack: [{ text: [han('さくら')] }] }] }],
  [
    'a table with unbroken rows',
    { table: { body: [['Room', { text: '、' }]] } },
    { table: { dontBreakRows: true, body: [[{ text: ['Room'] }, { text: [han('、')] }]] } },
  ],
  ['a very long word, with break points', 'x'.repeat(150), { text: [`${'x'.repeat(100)}\u200b${'x'.repeat(50)}`] }],
  ['a picture', { image: 'data:,', width: 9 }, { image: 'data:,', width: 9 }],
])('printable text, %s: each script gets its font', ([, content, printed]) =>
  expect(preparePdfContent([content])).toEqual([printed]),
)
