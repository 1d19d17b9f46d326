export interface RepeatSentence {
  /** Before the first choice, between the two, and after the second. */
  texts: [string, string, string]
  /** The kind of day comes before the number, as some languages have it. */
  typeFirst: boolean
}

/** Cuts a sentence with "%step" and "%dayOrMonth" where the choices stand. */
export function repeatSentence(sentence: string): RepeatSentence {
  const typeFirst = sentence.indexOf('%dayOrMonth') < sentence.indexOf('%step')
  const [before = '', between = '', after = ''] = sentence.split(/%step|%dayOrMonth/)
  return { texts: [before, between, after], typeFirst }
}

export const fitsRepeat = (sentence: string) => sentence.includes('%step') && sentence.includes('%dayOrMonth')
