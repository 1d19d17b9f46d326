/*
 * Checks the text helpers with inputs at their edges: empty and missing values, letters without a
 * usual capital form, and bytes that aren't plain ASCII.
 */
import { expect, it } from 'vitest'
import { base64ToBlob, hasValue, plainText, range, sameId, ucfirst } from './text.ts'

it('changes only the first letter', () => {
  expect([ucfirst('übergabe Heute'), ucfirst(''), ucfirst(7), ucfirst('დღეს')]).toEqual([
    'Übergabe Heute',
    '',
    '7',
    'დღეს',
  ])
})

// The non-breaking space counts as white space and becomes a normal one. Inline tags such as `<b>`
// add none, so "b" and "c" stay together.
it('plainText separates lines with a space', () => {
  expect(plainText('<p>a&nbsp;<b>b</b>c<br>d</p>e &lt; f<ul><li>g</li></ul>')).toBe('a bc d e < f g')
})

it('hasValue treats "0" and "false" as no value', () => {
  expect(['', 0, '0', false, 'false', null, undefined].some(hasValue)).toBe(false)
  expect([1, '1', 'no', true, [], '00'].every(hasValue)).toBe(true)
})

// From 0 to 23 in steps of 6, floor(23 / 6) + 1 gives 4 numbers. From 3 to 1 upwards, the length
// would be -1 and is raised to 0.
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

// A Blob encodes strings as UTF-8, which would turn 255 into two bytes. The character codes
// therefore have to pass through a byte array.
it('decodes Base64 without changing any byte', async () => {
  const blob = base64ToBlob('AP+A4oKs', 'text/csv')
  expect(blob.type).toBe('text/csv')
  expect([...new Uint8Array(await blob.arrayBuffer())]).toEqual([0, 255, 128, 0xe2, 0x82, 0xac])
})
