/*
 * Tables of colours with their expected results, including the limits of shading and the input
 * that `safeColor` must refuse.
 */
import { expect, it } from 'vitest'
import { ColorLuminance, readableTextColor, safeColor } from './colors.ts'

// By -0.1, 128, 64 and 32 become 115, 58 and 29, or 73, 3a and 1d; doubling 128 stops at 255.
it.each([
  ['#abc', undefined, '#aabbcc'],
  ['804020', 1, '#ff8040'],
  ['#804020', -0.1, '#733a1d'],
  ['#804020', -1, '#000000'],
])('ColorLuminance of %s by %s', (colour, factor, shaded) => {
  expect(ColorLuminance(colour, factor)).toBe(shaded)
})

it.each([
  ['#000000', '#ffffff'],
  ['#1f5fa8', '#ffffff'],
  ['#b3261e', '#ffffff'],
  ['#a8c45c', '#17202b'],
  ['#ff5e5e', '#17202b'],
  ['#ffffff', '#17202b'],
  ['#7b8794', '#000000'],
])('text on %s is %s', (background, text) => {
  expect(readableTextColor(background)).toBe(text)
})

// In JavaScript, `$` without the `m` flag doesn't match before a final newline.
it.each([
  ['1F5fa8', '#1f5fa8'],
  ['#1f5fa8', '#1f5fa8'],
  [123456, '#123456'],
  ['abc', '#aabbcc'],
  ['rgb(31, 95, 168)', '#1f5fa8'],
  ['rgb(31, 95, 168);x', undefined],
  ['1f5fa8;background:url(//x)', undefined],
  ['1f5fa8\n', undefined],
  ['1f5fa', undefined],
  [undefined, undefined],
])('safeColor of %j is %s', (text, colour) => {
  expect(safeColor(text)).toBe(colour)
})
