/*
 * Checks which keys the editor handles itself; undefined leaves the key to the browser.
 */
import { expect, test } from 'vitest'
import { keyAction, type Line } from './lineKeys.ts'

/**
 * By default a filled item that was typed in, with other filled items before and after it.
 */
const line = (more: Partial<Line> = {}): Line => ({
  isFilled: true,
  isFirst: false,
  isEnd: false,
  isLast: false,
  isTyped: true,
  ...more,
})
const empty = { isFilled: false }
/**
 * Nothing follows the last item, so `isEnd` must be true as well.
 */
const last = { isLast: true, isEnd: true }

// Tab continues the list after typing if only empty items follow, but in the last item even
// without typing.
test.each<[string, string, Line, ReturnType<typeof keyAction>]>([
  ['Enter', 'in the middle', line(), 'next'],
  ['Enter', 'in an empty one', line({ ...empty, ...last }), undefined],
  ['Tab', 'in the last one', line({ ...last, isTyped: false }), 'next'],
  ['Tab', 'in an empty last one', line({ ...empty, ...last }), undefined],
  ['Tab', 'after typing', line({ isEnd: true }), 'next'],
  ['Tab', 'on the way to the settings', line({ isEnd: true, isTyped: false }), undefined],
  ['Tab', 'between filled ones', line(), undefined],
  ['Backspace', 'after text', line(), undefined],
  ['Backspace', 'in an empty one', line(empty), 'remove'],
  ['Backspace', 'in an empty first one', line({ ...empty, isFirst: true }), undefined],
  ['a', 'anywhere', line(), undefined],
])('%s %s', (key, _, where, expected) => expect(keyAction(key, where)).toBe(expected))
