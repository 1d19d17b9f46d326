import { expect, test } from 'vitest'
import { compare, compareMarkup } from './compare.ts'

test.for([
  [
    'a word',
    '<p>Call the <b>porter</b> first.</p>',
    '<p>Call the <b>manager</b> first.</p>',
    '<p>Call the <b><del>porter</del><ins>manager</ins></b> first.</p>',
  ],
  ['a new paragraph', '<p>One</p>', '<p>One</p><p>Two &amp; three</p>', '<p>One</p><p><ins>Two &amp; three</ins></p>'],
  [
    'one that is gone',
    '<p>One</p><p>Two</p><p>Three</p>',
    '<p>One</p><p>Three</p>',
    '<p>One</p><p><del>Two</del></p><p>Three</p>',
  ],
  [
    'a point of a list',
    '<ul><li>a</li><li>b</li></ul>',
    '<ul><li>b</li></ul>',
    '<ul><li><del>a</del></li><li>b</li></ul>',
  ],
  ['nothing', '<p>Same</p>', '<p>Same</p>', '<p>Same</p>'],
])('marks what differs: %s', ([, former, latter, marked]) => expect(compareMarkup(former!, latter!)).toBe(marked))

test('titles are text, and the longest texts come to an end', () => {
  const long = (word: string) =>
    Array.from({ length: 20_000 }, (_, at) => `<p>${word}${at * 7} ${word} ends</p>`).join('')
  const former = { title: 'Pool <1>', text: long('a'), tags: 'a,b' }
  const { title, text, tags } = compare(former, { title: 'Pool <2>', text: long('b'), tags: 'b,c' })
  expect([title, tags]).toEqual(['Pool &lt;<del>1</del><ins>2</ins>&gt;', '<del>a</del>, b, <ins>c</ins>'])
  expect(text).toContain('<ins>b0')
}, 20_000)
