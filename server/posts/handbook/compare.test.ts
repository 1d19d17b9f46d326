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
    'a deleted paragraph',
    '<p>One</p><p>Two</p><p>Three</p>',
    '<p>One</p><p>Three</p>',
    '<p>One</p><p><del>Two</del></p><p>Three</p>',
  ],
  [
    'a deleted list item',
    '<ul><li>a</li><li>b</li></ul>',
    '<ul><li>b</li></ul>',
    '<ul><li><del>a</del></li><li>b</li></ul>',
  ],
  ['no difference', '<p>Same</p>', '<p>Same</p>', '<p>Same</p>'],
])('marks differences: %s', ([, previous, current, marked]) => expect(compareMarkup(previous!, current!)).toBe(marked))

test('escapes titles, and finishes even with the longest texts', () => {
  const long = (word: string) =>
    Array.from({ length: 20_000 }, (_, at) => `<p>${word}${at * 7} ${word} ends</p>`).join('')
  const previous = { title: 'Pool <1>', text: long('a'), tags: 'a,b' }
  const { title, text, tags } = compare(previous, { title: 'Pool <2>', text: long('b'), tags: 'b,c' })
  expect([title, tags]).toEqual(['Pool &lt;<del>1</del><ins>2</ins>&gt;', '<del>a</del>, b, <ins>c</ins>'])
  expect(text).toContain('<ins>b0')
}, 20_000)
