import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { CatalogFile, Section } from '../../api/catalog.ts'
import { builtWords } from './builtWords.ts'

/** A text that somebody may read. What the server refuses with has no section: whoever shows it knows where to look. */
export interface LookedUp {
  text: string
  plural?: string
  section?: string
}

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

/** Those that reach the look-up by way of a variable. */
export const declared: LookedUp[] = Object.entries(builtWords).flatMap(([section, texts]) =>
  texts.map(text => ({ text, section })),
)

/** Those that stand in the code where they are shown. */
export function written(): LookedUp[] {
  const [app, server] = [codeIn('app'), codeIn('server')]
  const all = [app, server, codeIn('api')].join('\n')
  return [
    ...[...all.matchAll(plainLookup)].map(([, , text = '', section]) => ({ text, section })),
    ...[...all.matchAll(countedLookup)].map(([, , text = '', , plural, section]) => ({ text, plural, section })),
    ...[...app.matchAll(titles)].flatMap(([, , title = '', , below = '']) =>
      [title, below].filter(Boolean).map(text => ({ text, section: 'header' })),
    ),
    ...[...server.matchAll(refusals)].map(([, , text = '']) => ({ text })),
  ].flatMap(one => (one.text ? { ...one, text: unescape(one.text) } : []))
}

/** Put together from pieces: such texts are declared. */
export const hasGap = ({ text }: LookedUp) => text.includes('${')

export const lookedUp = (): LookedUp[] => [...written().filter(one => !hasGap(one)), ...declared]

const folder = join(import.meta.dirname, 'catalogs')

export const readCatalogs = () =>
  readdirSync(folder).map(name => {
    const path = join(folder, name)
    return { path, catalog: JSON.parse(readFileSync(path, 'utf8')) as CatalogFile }
  })

export const keyOf = ({ text, plural = '' }: LookedUp) => `${text}-|-${plural}`

/** What a catalog has no entry for. English texts speak for themselves, but for those that are the code's own words. */
export function missingIn({ id, custom, sections }: CatalogFile, lookups: LookedUp[]): LookedUp[] {
  const needsText = ({ text }: LookedUp) => !id.startsWith('en_') || /^\S*([a-z][A-Z]|_)\S*$/.test(text)
  const has = (one: LookedUp) => [custom, sections[one.section as Section] ?? {}].some(texts => keyOf(one) in texts)
  return lookups.filter(one => needsText(one) && !has(one))
}
