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
const errorTexts = new RegExp(
  `(?:\\bnew HttpError\\(\\s*\\d+,|\\bformError\\(|\\b(?:error|error_msg):)\\s*${literal(1)}`,
  'gs',
)
const unescape = (text: string) => text.replace(/\\(.)/g, '$1')

/**
 * Texts that the code looks up through a variable, or doesn't use at present. They can't be found in the code, so they
 * are declared.
 */
export const declaredTexts: LookedUpText[] = [...Object.entries(indirectTexts), ...Object.entries(unusedTexts)].flatMap(
  ([section, keys]) => keys.map(key => parseKey(key, section)),
)

/** `key` is a text, or "singular-|-plural". */
function parseKey(key: string, section: string): LookedUpText {
  const [text = '', plural] = key.split('-|-')
  return { text, plural, section }
}

/** Returns the texts in all matches of a pattern, with their places. `read` converts a match to texts. */
function findAll(sources: Source[], pattern: RegExp, read: (match: RegExpExecArray) => LookedUpText[]) {
  const found: LookedUpText[] = []
  for (const { file, code } of sources) {
    for (const match of code.matchAll(pattern)) {
      const usage = usageOf(code.slice(0, match.index))
      const place = usage ? `${file}, ${usage}` : file
      found.push(...read(match).map(text => ({ ...text, place })))
    }
  }
  return found
}

/** Finds the texts that are passed directly to `lang.t()` and similar functions. */
export function writtenTexts(): LookedUpText[] {
  const server = sourcesIn('server')
  const all = [...sourcesIn('app'), ...server, ...sourcesIn('api')]
  // Each second group of a match is the quotation mark of a text, which isn't needed here.
  const found = [
    ...findAll(all, plainLookup, ([, , text = '', section]) => [{ text, section }]),
    ...findAll(all, countedLookup, ([, , text = '', , plural, section]) => [{ text, plural, section }]),
    ...findAll(server, errorTexts, ([, , text = '']) => [{ text }]),
  ]
  const notEmpty = found.filter(({ text }) => text)
  return notEmpty.map(lookedUpText => ({ ...lookedUpText, text: unescape(lookedUpText.text) }))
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
