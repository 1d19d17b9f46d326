import { foldWords, otherSpellings } from '../../api/words.ts'

export const allSpellings = (text: string): string[] => [...foldWords(text), ...otherSpellings(text)]

/** Letters of different words. A book has fewer; what has more, such as a list of codes, is found by the first of them. */
const mostLetters = 100_000
const mostEndings = 20_000

/** Each word of a long text once. */
export function wordsOf(text: string): string[] {
  const pieces = new Set<string>()
  let left = mostLetters
  for (const piece of text.split(' ')) {
    if (pieces.has(piece)) continue
    pieces.add(piece.slice(0, left))
    left -= piece.length
    if (left <= 0) break
  }
  return [...new Set(allSpellings([...pieces].join(' ')))]
}

/** So many letters find a word from within: "salat" finds "Kartoffelsalat". */
export const shortestEnding = 4
/** What is longer is no word, and would have more endings than the memory can hold. */
const longestWord = 60

/** What long words can still begin with when their first letters are left out. */
export function endingsOf(words: string[]): string[] {
  const endings = new Set<string>()
  for (const word of words) {
    if (word.length < 2 * shortestEnding || word.length > longestWord || /\d/.test(word)) continue
    for (let at = shortestEnding - 1; at <= word.length - shortestEnding; at++) endings.add(word.slice(at))
    if (endings.size > mostEndings) break
  }
  return [...endings]
}

/** One typed word, in each way in which it may be written. */
export type TypedWord = string[]

/** More than anybody types; what follows is ignored. */
const mostWords = 20

export function typedWords(text: string): TypedWord[] {
  const pieces = text.split(/[^\p{L}\p{N}\p{M}'’`]+/u)
  const words = pieces.flatMap(piece => {
    const spellings = allSpellings(piece)
    return spellings.length ? [spellings] : []
  })
  return [...new Map(words.map(word => [word[0], word])).values()].slice(0, mostWords)
}

/** Which of the typed words a word of a text stands for. */
export function typedIn(word: string, typed: TypedWord[]): TypedWord[] {
  const written = allSpellings(word)
  const fits = (one: string) =>
    written.some(whole => whole.startsWith(one) || (one.length >= shortestEnding && whole.includes(one)))
  return typed.filter(spellings => spellings.some(fits))
}
