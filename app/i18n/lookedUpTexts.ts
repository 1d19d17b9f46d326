import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { indirectTexts } from './indirectTexts.ts'
import { unusedTexts } from './unusedTexts.ts'
import { usageOf } from './usageOf.ts'

/** A text that users may see. Error texts of the server have no section: the code that shows them chooses one. */
export interface LookedUpText {
  text: string
  plural?: string
  section?: string
  /** Where the text is used, such as "app/ui/scan/CameraModal.vue, button". */
  place?: string
}

interface Source {
  file: string
  code: string
}

/** Returns the source files of a folder, without tests. */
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
const errorTexts = new RegExp(
  `(?:\\bnew HttpError\\(\\s*\\d+,|\\bformError\\(|\\b(?:error|error_msg):)\\s*${literal(1)}`,
  'gs',
)
const unescape = (text: string) => text.replace(/\\(.)/g, '$1')

/**
 * Texts that the code looks up through a variable, or doesn't use at present. They can't be found in the code, so they
 * are declared.
 */
export const declaredTexts: LookedUpText[] = [indirectTexts, unusedTexts].flatMap(words =>
  Object.entries(words).flatMap(([section, texts]) =>
    texts.map(one => {
      const [text = '', plural] = one.split('-|-')
      return { text, plural, section }
    }),
  ),
)

/** Finds the texts that are passed directly to `lang.t()` and similar functions. */
export function writtenTexts(): LookedUpText[] {
  const findAll = (sources: Source[], pattern: RegExp, read: (match: RegExpExecArray) => LookedUpText[]) =>
    sources.flatMap(({ file, code }) =>
      [...code.matchAll(pattern)].flatMap(match =>
        read(match).map(one => ({
          ...one,
          place: [file, usageOf(code.slice(0, match.index))].filter(Boolean).join(', '),
        })),
      ),
    )
  const [app, server] = [sourcesIn('app'), sourcesIn('server')]
  const all = [...app, ...server, ...sourcesIn('api')]
  return [
    ...findAll(all, plainLookup, ([, , text = '', section]) => [{ text, section }]),
    ...findAll(all, countedLookup, ([, , text = '', , plural, section]) => [{ text, plural, section }]),
    ...findAll(app, titles, ([, , title = '', , below = '']) =>
      [title, below].map(text => ({ text, section: 'header' })),
    ),
    ...findAll(server, errorTexts, ([, , text = '']) => [{ text }]),
  ].flatMap(one => (one.text ? { ...one, text: unescape(one.text) } : []))
}

/**
 * Returns the source code of the app and the server with escape sequences resolved, so that texts can be found in it.
 */
export const wholeCode = () =>
  (['app', 'server', 'api'] as const)
    .flatMap(name => sourcesIn(name))
    .map(({ code }) => unescape(code))
    .join('\n')

/** Whether a text contains variables. Such texts can't be found in the code, so they must be declared. */
export const isBuiltFromPieces = ({ text }: LookedUpText) => text.includes('${')

export const allLookedUpTexts = (): LookedUpText[] => [
  ...writtenTexts().filter(one => !isBuiltFromPieces(one)),
  ...declaredTexts,
]

export const keyOf = ({ text, plural = '' }: LookedUpText) => `${text}-|-${plural}`
