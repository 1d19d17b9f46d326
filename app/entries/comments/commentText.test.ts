import { expect, it } from 'vitest'
import { isEmptyText, mentionOf } from './commentText.ts'

it.each([
  ['', true],
  ['<p></p>', true],
  ['<P dir="auto"><br /></P>\n<br>', true],
  ['<p>&nbsp;</p>', false],
  ['<p>\u00a0</p>', false],
  ['<p><img src="/uploads/f/1.png"></p>', false],
  ['<pre></pre>', false],
])('%j is empty: %s', (markup, isEmpty) => {
  expect(isEmptyText(markup)).toBe(isEmpty)
})

it('escapes the name in a mention', () => {
  expect(mentionOf({ ID: 7, name: 'A&amp;B <img src=x>' })).toBe(
    '<a href="/user/show/7">@A&amp;amp;B &lt;img src=x&gt;</a>&nbsp;',
  )
})
