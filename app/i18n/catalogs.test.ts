import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, it } from 'vitest'
import { builtWords } from './builtWords.ts'
import type { CatalogFile, Section } from './catalog.ts'
import { pluralRule } from './plural.ts'

const folder = join(import.meta.dirname, 'catalogs')
const catalogs = readdirSync(folder).map(name => JSON.parse(readFileSync(join(folder, name), 'utf8')) as CatalogFile)

/** The text of a folder's files, tests aside. */
function codeIn(name: string): string {
  const root = join(import.meta.dirname, '../..', name)
  const files = (readdirSync(root, { recursive: true }) as string[]).filter(file => /(?<!\.test)\.(ts|vue)$/.test(file))
  return files.map(file => readFileSync(join(root, file), 'utf8')).join('\n')
}

const literal = (group: number) => `(['"\`])((?:\\\\.|(?!\\${group}).)*)\\${group}`
const plainLookup = new RegExp(`\\bt\\(\\s*${literal(1)},\\s*'([^']+)'`, 'gs')
const countedLookup = new RegExp(`\\btn\\(\\s*${literal(1)},\\s*${literal(3)},.*?'([^']+)'`, 'gs')
const titles = new RegExp(`\\bset(?:Header|Titles)\\(\\s*${literal(1)}(?:,\\s*${literal(3)})?`, 'gs')
const refusals = new RegExp(
  `(?:\\bnew Refusal\\(\\s*\\d+,|\\brefuse\\(|\\b(?:error|error_msg):)\\s*${literal(1)}`,
  'gs',
)
const unescape = (text: string) => text.replace(/\\(.)/g, '$1')

/** A text that somebody may read. What the server says has no section: whoever shows it knows where to look. */
interface Lookup {
  text: string
  plural?: string
  section?: string
}

const declared = Object.entries(builtWords).flatMap(([section, texts]) => texts.map(text => ({ text, section })))

function written(): Lookup[] {
  const [app, server] = [codeIn('app'), codeIn('server')]
  return [
    ...[...(app + server).matchAll(plainLookup)].map(([, , text = '', section]) => ({ text, section })),
    ...[...app.matchAll(countedLookup)].map(([, , text = '', , plural, section]) => ({ text, plural, section })),
    ...[...app.matchAll(titles)].flatMap(([, , title = '', , below = '']) =>
      [title, below].filter(Boolean).map(text => ({ text, section: 'header' })),
    ),
    ...[...server.matchAll(refusals)].map(([, , text = '']) => ({ text })),
  ].flatMap(one => (one.text ? { ...one, text: unescape(one.text) } : []))
}

const all = written()
const hasGap = ({ text }: Lookup) => text.includes('${')
const lookups = [...all.filter(one => !hasGap(one)), ...declared]

const nameOf = ({ section, text }: Lookup) => `${section ?? 'server'}: ${text}`
const placeholders = (text: string) => (text.match(/%\w+|\[\w+\]|@\{\}@/g) ?? []).sort()

it('knows every word that is put together from pieces', () => {
  const fits = ({ text, section }: Lookup) => {
    const pattern = new RegExp(`^${text.replace(/\$\{.*?\}/g, '\\w+')}$`)
    return declared.some(one => one.section === section && pattern.test(one.text))
  }
  expect(all.filter(one => one.section && hasGap(one) && !fits(one)).map(nameOf)).toEqual([])
})

describe.each(catalogs)('catalog $id', catalog => {
  /** English texts speak for themselves, but for those that are the code's own words. */
  const needsText = ({ text }: Lookup) => !catalog.id.startsWith('en_') || /^\S*([a-z][A-Z]|_)\S*$/.test(text)
  const has = ({ text, plural = '', section }: Lookup) =>
    [catalog.custom, catalog.sections[section as Section] ?? {}].some(texts => `${text}-|-${plural}` in texts)

  it('has a text for everything that the app looks up', () => {
    const missing = lookups.filter(one => needsText(one) && !has(one))
    expect([...new Set(missing.map(nameOf))]).toEqual([])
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
