import { formCount, pluralRule } from '../../api/texts/plural.ts'

const placeholders = (text: string) => (text.match(/%\w+|\[\w+\]|@\{\}@/g) ?? []).sort().join(' ')
const outerBlanks = (text: string) => [/^\s*/, /\s*$/].map(blanks => blanks.exec(text)![0].length).join()

/** Letters of these look alike, and a search finds no word that mixes them. */
const lookAlikes = [/\p{Script=Latin}/u, /\p{Script=Greek}/u, /\p{Script=Cyrillic}/u]
const isMixed = (word: string) => lookAlikes.filter(script => script.test(word)).length > 1

const otherScripts: Record<string, string> = {
  bg: 'Cyrillic',
  el: 'Greek',
  ja: 'Han Hiragana Katakana',
  ka: 'Georgian',
  ru: 'Cyrillic',
  uk: 'Cyrillic',
  zh: 'Han',
}
const strangeLetter = (id: string) => {
  const scripts = ['Latin', 'Common', 'Inherited', ...(otherScripts[id.slice(0, 2)]?.split(' ') ?? [])]
  return new RegExp(`[^${scripts.map(name => `\\p{Script=${name}}`).join('')}]`, 'u')
}

/** Whether a catalog shows the first form of a counted text for other numbers, too: then it has to tell the number. */
const firstFormCounts = (id: string) => [0, 21].some(count => pluralRule(id)(count) === 0)

/** The placeholders that a form may have. Where the first one stands for 1 alone, it can do without the number. */
function allowedIn(id: string, form: number, [one = '', many = one]: string[]): string[] {
  if (form || (many !== one && firstFormCounts(id))) return [placeholders(many)]
  return [one, many, ...(many === one ? [] : [one.replace(/%count%?/, '')])].map(placeholders)
}

/** What is wrong with a text, or nothing. The source is English: the text, or those for one and for more. */
export function faultOf(id: string, source: string[], translation: string | string[]): string | undefined {
  const forms = [translation].flat()
  const isCounted = source.length > 1
  if (isCounted !== Array.isArray(translation) || (isCounted && forms.length !== formCount(id)))
    return `needs ${isCounted ? formCount(id) : 1} forms, and has ${forms.length}`
  for (const [at, form] of forms.entries()) {
    const english = source[Math.min(at, source.length - 1)]!
    const [wanted, ...others] = allowedIn(id, at, source)
    const strange = strangeLetter(id).exec(form)?.[0] ?? form.match(/\p{L}+/gu)?.find(isMixed)
    if (!form.trim() && english) return 'is empty'
    if (![wanted, ...others].includes(placeholders(form))) return `needs the placeholders "${wanted}": ${form}`
    if (outerBlanks(form) !== outerBlanks(english)) return `begins or ends with other blanks than the English: ${form}`
    if (/<\/?[a-z]/i.test(form)) return `has a tag: ${form}`
    if (strange) return `mixes scripts in "${strange}": ${form}`
  }
  return undefined
}
