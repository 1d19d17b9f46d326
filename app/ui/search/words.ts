import { wordStart, foldWords, otherSpellings, removeRoomWord } from '@api/texts/words.ts'

/** Returns the normalized words of a text, separated by single spaces, with one space at each end. */
export const foldText = (text: string) => ` ${foldWords(text).join(' ')} `

/** Like `foldText()`, including other spellings of the words. */
export const foldSpellings = (text: string) => foldText([text, ...otherSpellings(text)].join(' '))

/** Something that is found by its title, or by additional text. Both are normalized. */
export interface Findable {
  title: string
  more: string
}

/**
 * Rates how well a word matches. From best to worst: a whole word of the title, the beginning of a word, part of a
 * word, the additional text. Returns 0 if it doesn't match.
 */
function scoreWord(word: string, { title, more }: Findable): number {
  if (!title.includes(word)) return more.includes(wordStart(word)) ? 1 : 0
  if (title.includes(` ${word} `)) return 12
  return title.includes(` ${word}`) ? 10 : 2
}

/** Returns the sum of the scores of all words, or 0 if one of them doesn't match. */
function scoreWords(words: string[], entry: Findable): number {
  let score = 0
  for (const word of words) {
    const wordScore = scoreWord(word, entry)
    if (!wordScore) return 0
    score += wordScore
  }
  return score
}

/**
 * Returns the entries that match every word of the text, the best first; equally good ones keep their order. Checks all
 * entries: even for thousands, that takes less time than rendering the first result.
 */
export function findWords<T extends Findable>(entries: T[], text: string): T[] {
  const words = foldWords(text)
  if (!words.length) return entries
  const exactTitle = ` ${words.join(' ')} `
  const hits: { entry: T; score: number }[] = []
  for (const entry of entries) {
    const score = scoreWords(words, entry)
    if (!score) continue
    // Prefer an exact match: "310" is the room with this number, rather than "Old 310".
    const isExact = entry.title === exactTitle
    hits.push({ entry, score: isExact ? score + 1 : score })
  }
  // If nothing is called "Room 12", search for "12".
  const textWithoutRoomWord = removeRoomWord(text)
  if (!hits.length && textWithoutRoomWord !== text) return findWords(entries, textWithoutRoomWord)
  return hits.sort((a, b) => b.score - a.score).map(({ entry }) => entry)
}
