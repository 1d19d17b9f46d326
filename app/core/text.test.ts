import { expect, it } from 'vitest'
import { base64ToBlob, escapehtml, getAllUrlParams, hasValue, lcfirst, LZ, range, sameId, ucfirst } from './text.ts'

it('changes only the first letter', () => {
  expect([ucfirst('übergabe Heute'), ucfirst(''), ucfirst(7), lcfirst('Late Checkout')]).toEqual([
    'Übergabe Heute',
    '',
    '7',
    'late Checkout',
  ])
})

it('pads one digit only', () => {
  expect([0, 7, 12, -3].map(LZ)).toEqual(['00', '07', '12', '-3'])
})

it('escapes markup and leaves entities', () => {
  expect(escapehtml(`<a href="x" id='y'>&amp;`)).toBe('&lt;a href=&quot;x&quot; id=&apos;y&apos;&gt;&amp;')
})

it('knows the texts that mean no', () => {
  expect(['', 0, '0', false, 'false', null, undefined].some(hasValue)).toBe(false)
  expect([1, '1', 'no', true, [], '00'].every(hasValue)).toBe(true)
})

it.each([
  [
    [0, 3],
    [0, 1, 2, 3],
  ],
  [
    [0, 23, 6],
    [0, 6, 12, 18],
  ],
  [
    [3, 1, -1],
    [3, 2, 1],
  ],
  [[3, 1], []],
] as [[number, number, number?], number[]][])('range %j', (bounds, numbers) => {
  expect(range(...bounds)).toEqual(numbers)
})

it.each([
  [12, '12', true],
  ['a', 'a', true],
  [0, '0', true],
  [12, 13, false],
  [0, '', false],
  ['', '', false],
  [null, null, false],
  [undefined, 'undefined', false],
])('sameId(%j, %j) is %s', (a, b, same) => {
  expect(sameId(a, b)).toBe(same)
  expect(sameId(b, a)).toBe(same)
})

it.each([
  ['https://h/p?a[]=1&a[]=2&B=X', { a: ['1', '2'], b: 'x' }],
  ['?l[1]=b&l[0]=a&n=1&n=2&n=3', { l: ['a', 'b'], n: ['1', '2', '3'] }],
  ['?flag&empty=&c=d=e&p=%20#!/x?y=1', { flag: true, empty: '', c: 'd', p: '%20' }],
  ['https://h/p?', {}],
  ['https://h/p', {}],
])('reads the parameters of %s', (url, params) => {
  expect(getAllUrlParams(url)).toEqual(params)
})

it('decodes files byte by byte', async () => {
  const blob = base64ToBlob('AP+A4oKs', 'text/csv')
  expect(blob.type).toBe('text/csv')
  expect([...new Uint8Array(await blob.arrayBuffer())]).toEqual([0, 255, 128, 0xe2, 0x82, 0xac])
})
