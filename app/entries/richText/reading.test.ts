/*
 * Checks how stored rich text is prepared for reading: links and phone numbers, pictures and
 * videos, link targets, embedded pages and the sorting of table cells. The text and picture tests
 * send markup through `readMarkup` and `prepareText` and inspect the resulting elements. The
 * others call the deciding functions directly with settings written out here, so they need no
 * session or hotel data.
 */
import type { AttachmentRecord } from '@api/entries/attachments.ts'
import { expect, test } from 'vitest'
import { prepareText } from './prepareText.ts'
import { linkTarget } from './followLink.ts'
import { decideFrame, parseFrameAddress } from './embeddedFrames.ts'
import { readMarkup } from './sanitize.ts'
import { compare, sortKey } from './sortTable.ts'

/**
 * `prepareText` changes the body in place, so the returned element is the prepared one. Files may
 * be partial: a test gives only the fields it needs, and the cast hides the rest.
 */
function arranged(markup: string, files: Partial<AttachmentRecord>[] = []) {
  const body = readMarkup(markup)
  prepareText(body, {
    files: files as AttachmentRecord[],
    proxiesPictures: false,
    words: { picture: 'Open picture', video: 'Play video' },
  })
  return body
}
const linksIn = (markup: string) =>
  [...arranged(markup).querySelectorAll('a')].map(link => [link.textContent, link.getAttribute('href')])

// Digits alone don't decide. "101 102 103 104" has twelve, but the numbers ascend on one floor, so
// they are rooms. "612 345 678" doesn't ascend and stays a phone number. "12-34-56-78" lacks the
// spaces between pairs that make "06-14 14-22 8-12" a roster.
test.each([
  ['Call +49 (89) 123 456-78 now', [['+49 (89) 123 456-78', 'tel:+498912345678']]],
  ['+49 (0)89 123 456', [['+49 (0)89 123 456', 'tel:+4989123456']]],
  ['0049-(0)89-123456', [['0049-(0)89-123456', 'tel:004989123456']]],
  ['22 33 44 55', [['22 33 44 55', 'tel:22334455']]],
  ['Tel: 612 345 678', [['612 345 678', 'tel:612345678']]],
  ['Room 214, 3 guests', []],
  ['Rooms 101 102 103 104', []],
  ['Closed 24/12 - 31/12, 24/12-01/01', []],
  ['Rosa 06-14 14-22 8-12', []],
  ['12-34-56-78', [['12-34-56-78', 'tel:12345678']]],
  ['From 24/12/2026 on', []],
  ['See www.a.example/b?c=d.', [['www.a.example/b?c=d', 'http://www.a.example/b?c=d']]],
  [
    'HTTPS://a.example and (http://b.example)',
    [
      ['HTTPS://a.example', 'HTTPS://a.example'],
      ['http://b.example', 'http://b.example'],
    ],
  ],
  [
    'See https://a.example/Tap_(valve), or [https://a.example/b].',
    [
      ['https://a.example/Tap_(valve)', 'https://a.example/Tap_(valve)'],
      ['https://a.example/b', 'https://a.example/b'],
    ],
  ],
  ['菜单在https://a.example/b。谢谢！', [['https://a.example/b', 'https://a.example/b']]],
  ['<a href="/x">www.a.example 12345678</a>', [['www.a.example 12345678', '/x']]],
])('links addresses and phone numbers in "%s"', (text, links) => expect(linksIn(text)).toEqual(links))

// The file is 300 by 200, so a width of 150 gives a height of 150 * 200 / 300 = 100. A height that
// is already set wins, even if it distorts the picture.
test.each([
  ['', '300 200'],
  [' width="150"', '150 100'],
  [' width="150" height="50"', '150 50'],
])('reserves the space of a picture with the attributes "%s"', (size, kept) => {
  const file = { fileName: 'uploads/f/a.jpg', meta: { width: 300, height: 200 } }
  const picture = arranged(`<img src="/uploads/f/a.jpg"${size}>`, [file]).querySelector('img')!
  expect(`${picture.getAttribute('width')} ${picture.getAttribute('height')}`).toBe(kept)
})

test('loads pictures in their displayed size, and videos as a preview picture', () => {
  const page = arranged(
    '<img src="/uploads/f/a.jpg?x=1" width="80"><img class="video" src="/uploads/f/b.jpg?x=1" width="80">',
  )
  const [picture, video] = page.querySelectorAll('img')
  // The width stays 80 only at a device pixel ratio of 1. The picture's own "?" becomes "&",
  // because its query continues that of the resizer.
  expect(picture!.getAttribute('src')).toMatch(/fitImage\.php\?width=80&stretch=1&file=\/uploads\/f\/a\.jpg&x=1$/)
  // The slideshow gets the address from before resizing, so it opens the full picture.
  expect(picture!.dataset.slide).toMatch(/\/uploads\/f\/a\.jpg\?x=1$/)
  expect(video!.parentElement!.getAttribute('href')).toMatch(/\/uploads\/f\/b\.mp4\?x=1$/)
})

const rules = {
  hosts: ['app.example', 'sea.hotels.example'],
  serviceDomain: 'service.example',
  allowed: ['https://known.example'],
}
test.each([
  ['/news/show/5', { kind: 'screen', route: '/news/detail/5' }],
  ['https://sea.hotels.example/#!/news/detail/5', { kind: 'screen', route: '/news/detail/5' }],
  ['https://app.example/uploads/f/a.pdf', { kind: 'file', address: 'https://app.example/uploads/f/a.pdf' }],
  [
    'https://evil.example/?app.example/news/show/5',
    { kind: 'page', address: 'https://evil.example/?app.example/news/show/5', warning: 'once' },
  ],
  ['https://known.example', { kind: 'page', address: 'https://known.example/' }],
  ['https://known.example/a', { kind: 'page', address: 'https://known.example/a', warning: 'once' }],
  [
    'https://known.example.evil.example/',
    { kind: 'page', address: 'https://known.example.evil.example/', warning: 'once' },
  ],
  ['https://www.service.example/', { kind: 'page', address: 'https://www.service.example/' }],
  ['https://notservice.example/', { kind: 'page', address: 'https://notservice.example/', warning: 'once' }],
  ['tel:12345678', undefined],
  ['javascript:alert(1)', undefined],
])('the link %s leads to %j', (href, target) => {
  // The relative link in the first row is resolved against `apiBase`, and becomes a screen only if
  // the resulting host is in this list.
  const hosts = [...rules.hosts, location.host]
  expect(linkTarget(href, { ...rules, hosts, warning: 'once' })).toEqual(target)
})

const shown = { hasIframePermissionFeature: 1 } as const
// A missing permission counts as "never-allow". With "selected-domain" only the list matters, so
// "always-allow" without a list still blocks.
test.each([
  [{}, undefined],
  [shown, 'block'],
  [{ ...shown, iframeEmbedPermission: 'always-allow' }, 'show'],
  [{ ...shown, iframeEmbedPermission: 'user-confirmation' }, 'ask'],
  [{ ...shown, iframeEmbedPermissionType: 'selected-domain', iframeEmbedPermission: 'always-allow' }, 'block'],
  [{ ...shown, iframeEmbedPermissionType: 'selected-domain', iframeEmbedWhiteList: ['https://map.example'] }, 'show'],
])('embedded page with the settings %j: %s', (quorl, decision) => {
  const place = parseFrameAddress('/placeholder.php?src=//map.example/here?a=b')!
  expect(place).toEqual({ address: 'https://map.example/here?a=b', origin: 'https://map.example' })
  expect(decideFrame(place, quorl, [])).toBe(decision)
  // Independent of the row: an origin the user has already allowed is shown without asking.
  expect(decideFrame(place, { ...shown, iframeEmbedPermission: 'user-confirmation' }, [place.origin])).toBe('show')
})

test.each(['javascript:alert(1)', 'data:text/html,x', '/own/page'])('does not embed %s', address =>
  expect(parseFrameAddress(`/placeholder.php?src=${address}`)).toBeUndefined(),
)

// The last row needs two readings of the dot: 0.25 comes before 0.5 as a decimal, yet 1.2 comes
// before 1.10 as in numbered headings.
test.each([
  [
    ['1.200,50 EUR', '90 EUR', '9,5 EUR'],
    ['9,5 EUR', '90 EUR', '1.200,50 EUR'],
  ],
  [
    ['1.250 l', '0,5 l', '0,125 l'],
    ['0,125 l', '0,5 l', '1.250 l'],
  ],
  [
    ['24.12.2025', '1.3.2026', '2.2.2024'],
    ['2.2.2024', '24.12.2025', '1.3.2026'],
  ],
  [
    ['Do., 24.12.26', 'Di., 05.01.27', '31.12.26'],
    ['Do., 24.12.26', '31.12.26', 'Di., 05.01.27'],
  ],
  [
    ['1.200 Liter', '0,5 Liter', '0,25 Liter'],
    ['0,25 Liter', '0,5 Liter', '1.200 Liter'],
  ],
  [
    ['1.10 Roof', '1.2 Kitchen', '0.5 litres', '0.25 litres'],
    ['0.25 litres', '0.5 litres', '1.2 Kitchen', '1.10 Roof'],
  ],
])('sorts %j as %j', (texts, sorted) => {
  // `sortKey` sees one cell at a time, so "1.200 Liter" must be read as twelve hundred without
  // help from its neighbours.
  expect(texts.toSorted((a, b) => compare(sortKey(a), sortKey(b)))).toEqual(sorted)
})
