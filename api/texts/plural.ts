/** Returns the index of the text for a count: 0 is the singular in most languages. */
type Rule = (count: number) => number

const oneOrMore: Rule = count => (count === 1 ? 0 : 1)
const aboveOne: Rule = count => (count > 1 ? 1 : 0)
const always: Rule = () => 1

/** Whether a number ends in 2, 3 or 4, such as 3 or 23, but not 13. */
const endsInFew = (count: number) => {
  const lastDigit = count % 10
  const isTeen = count % 100 >= 10 && count % 100 < 20
  return lastDigit >= 2 && lastDigit <= 4 && !isTeen
}

const eastSlavic: Rule = count => {
  const endsInOne = count % 10 === 1 && count % 100 !== 11
  if (endsInOne) return 0
  return endsInFew(count) ? 1 : 2
}
const westSlavic: Rule = count => {
  if (count === 1) return 0
  return count >= 2 && count <= 4 ? 1 : 2
}
const polish: Rule = count => {
  if (count === 1) return 0
  return endsInFew(count) ? 1 : 2
}
const romanian: Rule = count => {
  if (count === 1) return 0
  const endsBelow20 = count % 100 > 0 && count % 100 < 20
  return count === 0 || endsBelow20 ? 1 : 2
}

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
