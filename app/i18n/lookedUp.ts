import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { builtWords } from './builtWords.ts'
import { keptWords } from './keptWords.ts'
import { useOf } from './useOf.ts'

/** A text that somebody may read. What the server refuses with has no section: whoever shows it knows where to look. */
export interface LookedUp {
  text: string
  plural?: string
  section?: string
  /** Where it stands, and as what: "app/ui/scan/CameraModal.vue, button". */
  place?: string
}

interface Source {
  file: string
  code: string
}

/** A folder's files, tests aside. */
function sourcesIn(name: 'app' | 'server' | 'api'): Source[] {
  const root = join(import.meta.dirname, '../..', name)
  const files = (readdirSync(root, { recursive: true }) as string[]).filter(
    file => /\.(ts|vue)$/.test(file) && !file.endsWith('.test.ts'),
  )
  return files.map(file => ({ file: join(name, file), code: readFileSync(join(root, file), 'utf8') }))
}

const literal = (group: number) => `(['"\`])((?:\\\\.|(?!\\${group}).)*)\\${group}`
const plainLookup = new RegExp(`\\bt\\(\\s*${literal(1)},\\s*'([^']+)'`, 'gs')
const countedLookup = new RegExp(`\\btn\\(\\s*${literal(1)},\\s*${literal(3)},.*?'([^']+)'`, 'gs')
const titles = new RegExp(`\\bset(?:Header|Titles)\\(\\s*${literal(1)}(?:,\\s*${literal(3)})?`, 'gs')
const refusals = new RegExp(
  `(?:\\bnew Refusal\\(\\s*\\d+,|\\brefuseForm\\(|\\b(?:error|error_msg):)\\s*${literal(1)}`,
  'gs',
)
const unescape = (text: string) => text.replace(/\\(.)/g, '$1')

/** Those that reach the look-up by way of a variable, or none at present. */
export const declared: LookedUp[] = [builtWords, keptWords].flatMap(words =>
  Object.entries(words).flatMap(([section, texts]) =>
    texts.map(one => {
      const [text = '', plural] = one.split('-|-')
      return { text, plural, section }
    }),
  ),
)

/** Those that stand in the code where they are shown. */
export function written(): LookedUp[] {
  const found = (sources: Source[], pattern: RegExp, read: (match: RegExpExecArray) => LookedUp[]) =>
    sources.flatMap(({ file, code }) =>
      [...code.matchAll(pattern)].flatMap(match =>
        read(match).map(one => ({
          ...one,
          place: [file, useOf(code.slice(0, match.index))].filter(Boolean).join(', '),
        })),
      ),
    )
  const [app, server] = [sourcesIn('app'), sourcesIn('server')]
  const all = [...app, ...server, ...sourcesIn('api')]
  return [
    ...found(all, plainLookup, ([, , text = '', section]) => [{ text, section }]),
    ...found(all, countedLookup, ([, , text = '', , plural, section]) => [{ text, plural, section }]),
    ...found(app, titles, ([, , title = '', , below = '']) =>
      [title, below].map(text => ({ text, section: 'header' })),
    ),
    ...found(server, refusals, ([, , text = '']) => [{ text }]),
  ].flatMap(one => (one.text ? { ...one, text: unescape(one.text) } : []))
}

/** All code, with texts as they are read. */
export const wholeCode = () =>
  (['app', 'server', 'api'] as const)
    .flatMap(name => sourcesIn(name))
    .map(({ code }) => unescape(code))
    .join('\n')

/** Put together from pieces: such texts are declared. */
export const hasGap = ({ text }: LookedUp) => text.includes('${')

export const lookedUp = (): LookedUp[] => [...written().filter(one => !hasGap(one)), ...declared]

export const keyOf = ({ text, plural = '' }: LookedUp) => `${text}-|-${plural}`
