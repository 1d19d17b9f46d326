type Rule = (n: number) => number

const oneOrMore: Rule = n => (n === 1 ? 0 : 1)
const aboveOne: Rule = n => (n > 1 ? 1 : 0)
const always: Rule = () => 1
const few = (n: number) => n % 10 >= 2 && n % 10 <= 4 && (n % 100 < 10 || n % 100 >= 20)
const eastSlavic: Rule = n => (n % 10 === 1 && n % 100 !== 11 ? 0 : few(n) ? 1 : 2)
const westSlavic: Rule = n => (n === 1 ? 0 : n >= 2 && n <= 4 ? 1 : 2)
const polish: Rule = n => (n === 1 ? 0 : few(n) ? 1 : 2)
const romanian: Rule = n => (n === 1 ? 0 : n === 0 || (n % 100 > 0 && n % 100 < 20) ? 1 : 2)

const rules: Record<string, Rule> = {
  fr: aboveOne,
  tr: aboveOne,
  ja: always,
  zh: always,
  bs: eastSlavic,
  hr: eastSlavic,
  lt: eastSlavic,
  ru: eastSlavic,
  sr: eastSlavic,
  uk: eastSlavic,
  cs: westSlavic,
  sk: westSlavic,
  pl: polish,
  ro: romanian,
}

/** Returns the plural rule for a catalog's language, which maps a number to the index of its text. */
export const pluralRule = (catalogID: string): Rule => rules[catalogID.slice(0, 2)] ?? oneOrMore

/** Returns how many plural forms a catalog's language has. */
export const pluralFormCount = (catalogID: string): number =>
  1 + Math.max(...[0, 1, 2, 5, 21].map(pluralRule(catalogID)))
