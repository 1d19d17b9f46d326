import { pluralFormCount, pluralRule } from '../../api/texts/plural.ts'

const placeholders = (text: string) => (text.match(/%\w+|\[\w+\]|@\{\}@/g) ?? []).sort().join(' ')
const outerSpaces = (text: string) => [/^\s*/, /\s*$/].map(blanks => blanks.exec(text)![0].length).join()

/** Scripts whose letters look alike. A search wouldn't find a word that mixes them. */
const lookalikeScripts = [/\p{Script=Latin}/u, /\p{Script=Greek}/u, /\p{Script=Cyrillic}/u]
const isMixed = (word: string) => lookalikeScripts.filter(script => script.test(word)).length > 1

const otherScripts: Record<string, string> = {
  bg: 'Cyrillic',
  el: 'Greek',
  ja: 'Han Hiragana Katakana',
  ka: 'Georgian',
  ru: 'Cyrillic',
  uk: 'Cyrillic',
  zh: 'Han',
}
const foreignLetter = (id: string) => {
  const scripts = ['Latin', 'Common', 'Inherited', ...(otherScripts[id.slice(0, 2)]?.split(' ') ?? [])]
  return new RegExp(`[^${scripts.map(name => `\\p{Script=${name}}`).join('')}]`, 'u')
}

/**
 * Whether the first plural form is also used for numbers other than 1, such as 21 in Russian or 0 in French. It must
 * contain the number then.
 */
const firstFormNeedsNumber = (id: string) => [0, 21].some(count => pluralRule(id)(count) === 0)

/**
 * Returns the sets of placeholders that a plural form may have. The first form may omit the number if it is only used
 * for 1.
 */
function allowedPlaceholders(id: string, formIndex: number, [singular = '', plural = singular]: string[]): string[] {
  const isFirstForm = formIndex === 0
  const isCounted = plural !== singular
  if (!isFirstForm || (isCounted && firstFormNeedsNumber(id))) return [placeholders(plural)]
  if (!isCounted) return [placeholders(singular)]
  const singularWithoutNumber = singular.replace(/%count%?/, '')
  return [singular, plural, singularWithoutNumber].map(placeholders)
}

/** Returns the error in a translation, if any. `source` is the English text, or its singular and plural. */
export function translationError(id: string, source: string[], translation: string | string[]): string | undefined {
  const forms = [translation].flat()
  const isCounted = source.length > 1
  const neededCount = isCounted ? pluralFormCount(id) : 1
  const hasNeededForms = isCounted === Array.isArray(translation) && forms.length === neededCount
  if (!hasNeededForms) return `needs ${neededCount} forms, and has ${forms.length}`

  for (const [index, form] of forms.entries()) {
    const english = source[Math.min(index, source.length - 1)]!
    const error = formError(id, form, english, allowedPlaceholders(id, index, source))
    if (error) return error
  }
  return undefined
}

/** Returns the error in one plural form, or in a text without a number. */
function formError(id: string, form: string, english: string, allowed: string[]): string | undefined {
  if (!form.trim() && english) return 'is empty'
  if (!allowed.includes(placeholders(form))) return `needs the placeholders "${allowed[0]}": ${form}`
  if (outerSpaces(form) !== outerSpaces(english)) return `begins or ends with other blanks than the English: ${form}`
  if (/<\/?[a-z]/i.test(form)) return `has a tag: ${form}`
  const foreignText = foreignLetter(id).exec(form)?.[0] ?? form.match(/\p{L}+/gu)?.find(isMixed)
  if (foreignText) return `mixes scripts in "${foreignText}": ${form}`
  return undefined
}
