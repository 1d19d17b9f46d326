import { expect, test } from 'vitest'
import { cleanHtml, findMentions, plainLines, plainText } from './richText.ts'

test.for([
  ['<img src=x onerror=alert(1)>', '<img src="x" />'],
  ['<svg><script>alert(1)</script></svg><math><mtext></mtext></math>', ''],
  ['<a href="java&#115;cript&colon;alert(1)">a</a><a href="\tjava\nscript:alert(1)">b</a>', '<a>a</a><a>b</a>'],
  ['<a href="data:text/html,x">a</a><a href="//evil.example">b</a>', '<a>a</a><a>b</a>'],
  ['<img src="data:image/svg+xml;base64,PHN2Zz4=">', '<img />'],
  ['<iframe src="https://evil.example"></iframe><form action="/"><input name="x"><button>b</button></form>', 'b'],
  ['<style>body{display:none}</style><p id="container" name="app" contenteditable>a</p>', '<p>a</p>'],
  ['<p style="position:fixed;inset:0;color:red;background:url(//evil.example)">a</p>', '<p style="color:red">a</p>'],
  ['<p class="frames fixed-full q-dialog">a</p>', '<p class="frames">a</p>'],
  [
    '<table><td><!--</td>--><img title="--&gt;&lt;img src=1 onerror=alert(1)&gt;">',
    '<table><td><img title="--&gt;&lt;img src=1 onerror=alert(1)&gt;" /></td></table>',
  ],
  // Text and markup that users really write.
  ['a < b & c', 'a &lt; b &amp; c'],
  ['<dl><dt>Opens</dt><dd>7:00</dd></dl>', '<div><div>Opens</div><div>7:00</div></div>'],
  ['<a href="#!/user?groupID=5" class="group">@Bar</a>', '<a class="group" href="#!/user?groupID=5">@Bar</a>'],
  [
    '<img class="video" src="/uploads/f/ab.jpg" width="320">',
    '<img class="video" width="320" src="/uploads/f/ab.jpg" />',
  ],
  // The author's access token is removed from the address of a file.
  [
    '<a href="/uploads/f/ab.pdf?noDownload&title=x&h=0af&i=12&SI=0123456789abcdef0123">a</a>',
    '<a href="/uploads/f/ab.pdf?noDownload&amp;title=x">a</a>',
  ],
  ['http://hotel/uploads/f/ab.pdf?SI=0123456789abcdef0123', 'http://hotel/uploads/f/ab.pdf?SI='],
])('cleans %s', ([html, expected]) => {
  expect(cleanHtml(html!)).toBe(expected)
  expect(cleanHtml(expected!)).toBe(expected)
})

test('rejects texts that would block the event loop', () => {
  for (const read of [cleanHtml, plainText]) expect(() => read('<b></i>'.repeat(6000))).toThrow('levels')
  expect(() => cleanHtml('&'.repeat(500_000))).toThrow('too long')
})

test('extracts the visible text, its lines and mentions', () => {
  const text = '<p>a&nbsp;<b>b</b>c</p>\n<ul><li>d\n&lt; e</li></ul>f'
  expect(plainText(text)).toBe('a bc d < e f')
  expect(plainLines(text)).toBe('a bc\nd < e\nf')
  expect(findMentions('<a href="/user/show/7">@A</a> <a href="#!/user?groupID=3">@B</a> /user/show/9')).toEqual({
    userIDs: [7],
    groupIDs: [3],
  })
})
