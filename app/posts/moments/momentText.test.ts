// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { momentHtml, htmlToText, findLinks, youtubeIDs } from './momentText.ts'

test.each([
  ['<p>#sea,#sun. Go!</p>', '<p><b>#sea</b>,<b>#sun</b>. Go!</p>'],
  ['<p>room#3 and # alone</p>', '<p>room#3 and # alone</p>'],
  ['<p>https://hotel.example/#!/news/detail/6</p>', '<p>https://hotel.example/#!/news/detail/6</p>'],
  ['<p>#sea &lt;b&gt; #sea</p>', '<p><b>#sea</b> &lt;b&gt; <b>#sea</b></p>'],
])('writes hashtags in bold: %s', (markup, shown) => expect(momentHtml(markup)).toBe(shown))

test.each([
  ['see https://youtu.be/dQw4w9WgXcQ!', ['dQw4w9WgXcQ'], []],
  ['The show (https://youtu.be/dQw4w9WgXcQ).', ['dQw4w9WgXcQ'], []],
  ['https://youtu.be/dQw4w9WgXc', [], ['https://youtu.be/dQw4w9WgXc']],
  ['https://www.youtube.com/watch?v=dQw4w9WgXcQ&t=1 https://example.org', ['dQw4w9WgXcQ'], []],
  ['https://www.youtube.com/watch?v="onerror="x', [], []],
  ['https://a.example https://b.example', [], ['https://a.example', 'https://b.example']],
  ['The menu (https://a.example/menu).', [], ['https://a.example/menu']],
])('finds videos and links: %s', (text, videos, links) => {
  expect(youtubeIDs(text)).toEqual(videos)
  expect(findLinks(text)).toEqual(links)
})

test.each([
  ['<p>https://exam</p>', []],
  ['<p>https://example.org </p>', ['https://example.org']],
  ['<p>https://example.org</p><p></p>', ['https://example.org']],
])('ignores a link while it is being typed: %s', (markup, links) =>
  expect(findLinks(htmlToText(markup), true)).toEqual(links),
)
