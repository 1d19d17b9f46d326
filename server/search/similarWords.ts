import { yieldToEventLoop } from '../core/concurrency/yieldToEventLoop.ts'
import type { Database } from '../core/data/database.ts'
import { titleTerm } from './searchIndex.ts'
import { maxWordLength, type TypedWord } from './words.ts'

/** For shorter words, no similar ones are searched, because there would be too many. */
const minWordLength = 5
/** A typed word of at least this length may contain two typing errors. */
const twoErrorsLength = 8
/** How many letters may follow a similar word: "pilow" finds "pillows", but "extra" doesn't find "entrance". */
const maxExtraLetters = 2
/** Maximum number of similar words, since each of them has to be searched for. */
const maxSimilarWords = 20
/**
 * Number of words that are read at once. It is small, because SQLite counts the entries of each word, and some words
 * are in every entry.
 */
const batchSize = 50
/**
 * After this time in milliseconds, other requests get their turn. A pause after each batch would take too long in
 * total.
 */
const maxBlockingMs = 5

/**
 * Returns what may have been meant by a typed word. It may be mistyped, or two words written as one. To find both, the
 * result has two search words, and an entry has to match each of them. For "hairdryer":
 *
 * | Search word | Matches                                                                |
 * | ----------- | ---------------------------------------------------------------------- |
 * | first       | "hairdryer", a similar word, or a first part: "hai", "hair", "haird" … |
 * | second      | "hairdryer", a similar word, or a last part: "rdryer", "dryer", "yer" … |
 *
 * So an entry with "hairdryer" or "hairdryers" matches both with this one word, and a "hair dryer" with two.
 */
export async function guessWords(db: Database, word: TypedWord): Promise<TypedWord[]> {
  const [typed = ''] = word.spellings
  // Don't guess numbers: 215 is another room than 214.
  if (typed.length < minWordLength || typed.length > maxWordLength || /\d/.test(typed)) return [word]
  // Similar words must match completely. Longer words would reveal that the word itself exists in an entry that the
  // user can't read.
  const forms = [...word.forms, ...(await findSimilarWords(db, typed))]
  // Both parts have at least three letters. The second one also finds longer words: "aircon" finds "air conditioning".
  const parts = Array.from(typed, (_, at) => [typed.slice(0, at), typed.slice(at)] as const).slice(3, -2)
  return [
    { spellings: word.spellings, forms: [...forms, ...parts.map(([first]) => first)] },
    { spellings: [...word.spellings, ...parts.map(([, second]) => second)], forms },
  ]
}

/**
 * Returns similar words from the index, the most similar first. It compares only words with the same first letter:
 * errors there are rare, and all words would be too many.
 */
async function findSimilarWords(db: Database, typed: string): Promise<string[]> {
  const maxErrors = typed.length < twoErrorsLength ? 1 : 2
  const letter = typed.codePointAt(0)!
  const near = new Map<string, number>()
  let start = -Infinity
  for (const sign of ['', titleTerm('')]) {
    const end = sign + String.fromCodePoint(letter + 1)
    let last: string | undefined = sign + String.fromCodePoint(letter)
    while (last) {
      if (performance.now() - start > maxBlockingMs) {
        await yieldToEventLoop()
        start = performance.now()
      }
      const terms: { term: string }[] = db.all(
        'SELECT term FROM searchTerms WHERE term > ? AND term < ? ORDER BY term LIMIT ?',
        last,
        end,
        batchSize,
      )
      for (const { term } of terms) {
        const word = term.slice(sign.length)
        const errors =
          word.length > typed.length + maxErrors + maxExtraLetters ? Infinity : countErrors(typed, word, maxErrors)
        if (errors <= maxErrors) near.set(word, errors)
      }
      last = terms.at(-1)?.term
    }
  }
  return [...near.keys()].sort((a, b) => near.get(a)! - near.get(b)!).slice(0, maxSimilarWords)
}

/** Returns the number of missing, additional, wrong and swapped letters, or Infinity if it exceeds `maxErrors`. */
function countErrors(typed: string, word: string, maxErrors: number): number {
  let same = 0
  while (same < typed.length && typed[same] === word[same]) same++
  if (same === typed.length) return word.length > same + maxExtraLetters ? Infinity : 0
  if (!maxErrors) return Infinity
  const rest = (left: number, right: number) =>
    countErrors(typed.slice(same + left), word.slice(same + right), maxErrors - 1)
  const isExchanged = typed[same] === word[same + 1] && typed[same + 1] === word[same]
  return 1 + Math.min(rest(1, 1), rest(0, 1), rest(1, 0), isExchanged ? rest(2, 2) : Infinity)
}
