import { formCount } from '@api/plural.ts'
import { describe, expect, it } from 'vitest'
import { declared, hasGap, lookedUp, missingIn, readCatalogs, written, type LookedUp } from './lookedUp.ts'

const nameOf = ({ section, text }: LookedUp) => `${section ?? 'server'}: ${text}`
const placeholders = (text: string) => (text.match(/%\w+|\[\w+\]|@\{\}@/g) ?? []).sort()

it('knows every word that is put together from pieces', () => {
  const fits = ({ text, section }: LookedUp) => {
    const pattern = new RegExp(`^${text.replace(/\$\{.*?\}/g, '\\w+')}$`)
    return declared.some(one => one.section === section && pattern.test(one.text))
  }
  expect(
    written()
      .filter(one => one.section && hasGap(one) && !fits(one))
      .map(nameOf),
  ).toEqual([])
})

const lookups = lookedUp()

describe.each(readCatalogs())('catalog $catalog.id', ({ catalog }) => {
  const entries = [catalog.custom, ...Object.values(catalog.sections)].flatMap(texts => Object.entries(texts))
  const isEmpty = (text: string | string[]) => [text].flat().includes('')

  it('has an entry for everything that is looked up ("npm run texts" writes the missing ones)', () => {
    expect([...new Set(missingIn(catalog, lookups).map(nameOf))]).toEqual([])
  })

  it('has no empty text', () => {
    expect(entries.filter(([, text]) => isEmpty(text)).map(([key]) => key)).toEqual([])
  })

  it('keeps the placeholders, and has a form for every number', () => {
    for (const [key, text] of entries.filter(([, text]) => !isEmpty(text))) {
      const [one = '', many = ''] = key.split('-|-')
      if (typeof text === 'string') expect(placeholders(text), key).toEqual(placeholders(one))
      else {
        expect(text, key).toHaveLength(formCount(catalog.id))
        for (const form of text.slice(1)) expect(placeholders(form), key).toEqual(placeholders(many))
      }
    }
  })
})
