import type { Content } from 'pdfmake/interfaces.js'
import { expect, test } from 'vitest'
import { printable } from './printable.ts'

const han = (text: string) => ({ text, font: 'Noto' })

test.for<[what: string, content: Content, printed: object]>([
  ['a name among others', 'Άννα, 山田, ანა', { text: [{ text: 'Άννα, ' }, han('山田'), { text: ', ანა' }] }],
  ['a thumb', 'Done 👍🏽!', { text: [{ text: 'Done ' }, { text: '👍🏽', font: 'Emoji' }, { text: '!' }] }],
  [
    'a word with a style',
    { text: ['an ', { text: 'ア', bold: true }] },
    { text: ['an ', { ...han('ア'), bold: true }] },
  ],
  ['columns', { columns: [{ stack: ['さくら'] }] }, { columns: [{ stack: [{ text: [han('さくら')] }] }] }],
  [
    'a table, whose rows stay whole',
    { table: { body: [['Room', { text: '、' }]] } },
    { table: { dontBreakRows: true, body: [[{ text: ['Room'] }, { text: [han('、')] }]] } },
  ],
  ['a word without end, cut for its lines,', 'x'.repeat(150), { text: [`${'x'.repeat(100)}\u200b${'x'.repeat(50)}`] }],
  ['a picture', { image: 'data:,', width: 9 }, { image: 'data:,', width: 9 }],
])('on paper, %s has a font for each script', ([, content, printed]) => expect(printable([content])).toEqual([printed]))
