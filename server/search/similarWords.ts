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
  const maxLength = typed.length + maxErrors + maxExtraLetters
  const errorCounts = new Map<string, number>()
  for await (const words of wordsWithFirstLetterOf(db, typed)) {
    for (const word of words) {
      if (word.length > maxLength) continue
      const errorCount = countErrors(typed, word, maxErrors)
      if (errorCount <= maxErrors) errorCounts.set(word, errorCount)
    }
  }
  const bySimilarity = [...errorCounts].sort(([, countA], [, countB]) => countA - countB)
  return bySimilarity.slice(0, maxSimilarWords).map(([word]) => word)
}

/** Yields batches of the words in the index with the same first letter. Lets other requests go first in between. */
async function* wordsWithFirstLetterOf(db: Database, typed: string): AsyncGenerator<string[]> {
  const letter = typed.codePointAt(0)!
  let blockingSince = -Infinity
  // Words in titles have a prefix in the index, all others have none.
  for (const prefix of ['', titleTerm('')]) {
    const end = prefix + String.fromCodePoint(letter + 1)
    let lastTerm: string | undefined = prefix + String.fromCodePoint(letter)
    while (lastTerm) {
      if (performance.now() - blockingSince > maxBlockingMs) {
        await yieldToEventLoop()
        blockingSince = performance.now()
      }
      const terms: { term: string }[] = db.all(
        'SELECT term FROM searchTerms WHERE term > ? AND term < ? ORDER BY term LIMIT ?',
        lastTerm,
        end,
        batchSize,
      )
      yield terms.map(({ term }) => term.slice(prefix.length))
      lastTerm = terms.at(-1)?.term
    }
  }
}

/** Returns the number of missing, additional, wrong and swapped letters, or Infinity if it exceeds `maxErrors`. */
function countErrors(typed: string, word: string, maxErrors: number): number {
  /** The position of the first difference. */
  let position = 0
  while (position < typed.length && typed[position] === word[position]) position++
  if (position === typed.length) return word.length > position + maxExtraLetters ? Infinity : 0
  if (!maxErrors) return Infinity

  /** Counts the errors in the rest, after skipping as many letters of each word. */
  const countAfter = (skippedInTyped: number, skippedInWord: number) =>
    countErrors(typed.slice(position + skippedInTyped), word.slice(position + skippedInWord), maxErrors - 1)
  const isSwapped = typed[position] === word[position + 1] && typed[position + 1] === word[position]
  const wrongLetter = countAfter(1, 1)
  const missingLetter = countAfter(0, 1)
  const additionalLetter = countAfter(1, 0)
  const swappedLetters = isSwapped ? countAfter(2, 2) : Infinity
  return 1 + Math.min(wrongLetter, missingLetter, additionalLetter, swappedLetters)
}
