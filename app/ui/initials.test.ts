import { expect, test } from 'vitest'
import { initialsOf } from './initials.ts'

test.each([
  ['Jörg Müller-Lüdenscheidt', 'JM'],
  ['Aisling O’Brien', 'AO'],
  ['ana maria (Küche)', 'AK'],
  ['Prince', 'P'],
  ['', ''],
])('%s is %s', (name, initials) => expect(initialsOf(name)).toBe(initials))
