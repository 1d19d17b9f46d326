import { expect, test } from 'vitest'
import { richContent } from './richContent.ts'

type Printed =
  string | Printed[] | { text: Printed } | { stack: Printed[] } | { image: string } | { table: { body: Printed[][] } }

/** Reduces the content to its text and structure. */
function read(value: Printed): unknown {
  if (typeof value === 'string') return value
  if (Array.isArray(value)) return value.map(read).join('')
  if ('image' in value) return `(${value.image})`
  if ('stack' in value) return read(value.stack)
  return 'table' in value ? value.table.body.map(row => row.map(read)) : read(value.text)
}

test.for<[what: string, html: string, printed: unknown[]]>([
  ['paragraphs', '<p>One <b>two</b><br>three</p><img src="a"><p> </p>four', ['One two\nthree', 'four']],
  ['lists', '<ol><li>Read</li><li><p>Act</p></li></ol><ul><li>Rest</li></ul>', ['1. Read', '2. Act', '• Rest']],
  [
    'a table',
    '<table><tr><th>A</th><th>B</th></tr><tr><td><p>x</p><p>y</p></td></tr></table><p>End</p>',
    [
      [
        ['A', 'B'],
        ['x\ny', ''],
      ],
      'End',
    ],
  ],
  ['an empty table in a list', '<ul><li><table><tr><td></td></tr></table></li><li>Rest</li></ul>', ['• ', '• Rest']],
  ['cells without a table', '<td>a</td>', ['a']],
])('HTML in a PDF: %s', ([, html, printed]) =>
  expect(richContent(html).map(one => read(one as Printed))).toEqual(printed),
)

test('a PDF shows pictures at their position in the text', () => {
  const [a, b] = ['<img src="/uploads/f/a.png">', '<img src="/uploads/f/b.png">']
  const html = `<ol><li>${a}<p>Open</p></li><li>Close${b}</li></ol><table><tr><td>Key${a}<p>Lock</p></td><td>${a}</td></tr></table>`
  const content = richContent(html, { 'a.png': { image: 'a', width: 24 } })
  expect(content.map(one => read(one as Printed))).toEqual(['1. ', '(a)', 'Open', '2. Close', [['Key(a)Lock', '(a)']]])
  expect(content[1]).toMatchObject({ fit: [24, 300] })
})
