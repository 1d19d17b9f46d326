import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, it } from 'vitest'
import { builtWords } from './builtWords.ts'
import type { CatalogFile, Section } from './catalog.ts'
import { pluralRule } from './plural.ts'

const folder = join(import.meta.dirname, 'catalogs')
const catalogs = readdirSync(folder).map(name => JSON.parse(readFileSync(join(folder, name), 'utf8')) as CatalogFile)

const literal = (group: number) => `(['"\`])((?:\\\\.|(?!\\${group}).)*)\\${group}`
const plainLookup = new RegExp(`\\blang\\.t\\(\\s*${literal(1)},\\s*'([^']+)'`, 'gs')
const countedLookup = new RegExp(`\\blang\\.tn\\(\\s*${literal(1)},\\s*${literal(3)},.*?'([^']+)'`, 'gs')
const unescape = (text: string) => text.replace(/\\(.)/g, '$1')

/** Every text that the app looks up, as [section, entry key]. */
function lookups(): [Section, string][] {
  const app = join(import.meta.dirname, '..')
  const files = (readdirSync(app, { recursive: true }) as string[]).filter(name => /(?<!\.test)\.(ts|vue)$/.test(name))
  const code = files.map(name => readFileSync(join(app, name), 'utf8')).join('\n')
  const built = Object.entries(builtWords) as [Section, string[]][]
  return [
    ...[...code.matchAll(plainLookup)].map(([, , text, section]): [Section, string] => [
      section as Section,
      `${unescape(text!)}-|-`,
    ]),
    ...[...code.matchAll(countedLookup)].map(([, , one, , many, section]): [Section, string] => [
      section as Section,
      `${unescape(one!)}-|-${unescape(many!)}`,
    ]),
    ...built.flatMap(([section, texts]) => texts.map((text): [Section, string] => [section, `${text}-|-`])),
  ]
}

const placeholders = (text: string) => (text.match(/%\w+|@\{\}@/g) ?? []).sort()

describe.each(catalogs.filter(one => !one.id.startsWith('en_')))('catalog $id', catalog => {
  const find = ([section, key]: [Section, string]) => catalog.sections[section]?.[key] ?? catalog.custom[key]

  it('has a text for everything that the app looks up', () => {
    const missing = lookups().filter(lookup => find(lookup) === undefined)
    expect(missing).toEqual([])
  })

  it('keeps the placeholders, and has a form for every number', () => {
    const forms = 1 + Math.max(...[0, 1, 2, 5, 21].map(pluralRule(catalog.id)))
    const entries = [catalog.custom, ...Object.values(catalog.sections)].flatMap(texts => Object.entries(texts))
    for (const [key, text] of entries) {
      const [one = '', many = ''] = key.split('-|-')
      if (typeof text === 'string') expect(placeholders(text), key).toEqual(placeholders(one))
      else {
        expect(text, key).toHaveLength(forms)
        for (const form of text.slice(1)) expect(placeholders(form), key).toEqual(placeholders(many))
      }
    }
  })
})
