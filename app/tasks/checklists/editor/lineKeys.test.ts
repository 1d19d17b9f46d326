import { expect, test } from 'vitest'
import { stepOf, type Line } from './lineKeys.ts'

const line = (more: Partial<Line> = {}): Line => ({
  isFilled: true,
  isFirst: false,
  isEnd: false,
  isLast: false,
  isTyped: true,
  ...more,
})
const empty = { isFilled: false }
const last = { isLast: true, isEnd: true }

test.each<[string, string, Line, ReturnType<typeof stepOf>]>([
  ['Enter', 'in the middle', line(), 'next'],
  ['Enter', 'in an empty one', line({ ...empty, ...last }), undefined],
  ['Tab', 'in the last one', line({ ...last, isTyped: false }), 'next'],
  ['Tab', 'in an empty last one', line({ ...empty, ...last }), undefined],
  ['Tab', 'behind what was just typed', line({ isEnd: true }), 'next'],
  ['Tab', 'on the way to the settings', line({ isEnd: true, isTyped: false }), undefined],
  ['Tab', 'between filled ones', line(), undefined],
  ['Backspace', 'behind words', line(), undefined],
  ['Backspace', 'in an empty one', line(empty), 'remove'],
  ['Backspace', 'in an empty first one', line({ ...empty, isFirst: true }), undefined],
  ['a', 'anywhere', line(), undefined],
])('%s %s', (key, _, where, expected) => expect(stepOf(key, where)).toBe(expected))
