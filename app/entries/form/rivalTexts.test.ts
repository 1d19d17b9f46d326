import type { FormField } from '@/ui/inputs/formFields.ts'
import { expect, test } from 'vitest'
import { shallowRef } from 'vue'
import { rivalTexts } from './rivalTexts.ts'

test.each<[type: FormField['type'], value: unknown, text: string | RegExp]>([
  // In rupiahs.
  ['number', 1_900_000_000, '1900000000'],
  ['slot', 1_900_000_000, /2030/],
  ['flag', false, 'No'],
  ['text', '', '–'],
])('a colleague’s %s of %j is told as %s', (type, value, text) => {
  const field = { type, name: 'cost', label: 'Cost' } as FormField
  const [told] = rivalTexts({ rivals: shallowRef({ cost: value }), fieldOf: () => field })
  expect(told!.text).toMatch(text)
})
