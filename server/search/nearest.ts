import type { Database } from '../core/data/database.ts'
import { inTitle } from './searchIndex.ts'
import { longestWord, type TypedWord } from './words.ts'

/** Shorter words have too many neighbours. */
const shortest = 5
/** So long a word may have two errors. */
const long = 8
/** "Pilow" is nearly "pillows", but "extra" has nothing to do with "entrance". */
const longestEnding = 2
/** Each of them has to be looked up. */
const mostNear = 20

/**
 * What somebody may have meant by a word: all that is nearly the same, or two words that she has written as one. That is
 * why it becomes two, and the whole word stands for each of them.
 */
export function meantBy(db: Database, word: TypedWord): TypedWord[] {
  const [typed = ''] = word.spellings
  // Nobody wants to see room 215 instead of 214.
  if (typed.length < shortest || typed.length > longestWord || /\d/.test(typed)) return [word]
  // As whole words: what only begins with one would tell her that the word itself stands where she may not read.
  const forms = [...word.forms, ...wordsNear(db, typed)]
  // A "hairdryer" is also a "hair dryer", and by "aircon" people mean the air conditioning.
  const parts = Array.from(typed, (_, at) => [typed.slice(0, at), typed.slice(at)] as const).slice(3, -2)
  return [
    { spellings: word.spellings, forms: [...forms, ...parts.map(([first]) => first)] },
    { spellings: [...word.spellings, ...parts.map(([, second]) => second)], forms },
  ]
}

/** The likeliest first. */
function wordsNear(db: Database, typed: string): string[] {
  const most = typed.length < long ? 1 : 2
  const letter = typed.codePointAt(0)!
  // Hardly anybody errs in the first letter, and to go through all words would take too long.
  const terms = ['', inTitle('')].flatMap(sign =>
    db.all<{ term: string }>(
      'SELECT term FROM searchTerms WHERE term >= ? AND term < ? AND length(term) BETWEEN ? AND ?',
      sign + String.fromCodePoint(letter),
      sign + String.fromCodePoint(letter + 1),
      sign.length + typed.length - most,
      sign.length + typed.length + most + longestEnding,
    ),
  )
  return [...new Set(terms.map(({ term }) => term.replace('!', '')))]
    .map(word => ({ word, errors: errorsIn(typed, word, most) }))
    .filter(({ errors }) => errors <= most)
    .sort((a, b) => a.errors - b.errors)
    .slice(0, mostNear)
    .map(({ word }) => word)
}

/** How many letters are missing, too many, wrong or exchanged with the next one; Infinity when more than `most`. */
function errorsIn(typed: string, word: string, most: number): number {
  let same = 0
  while (same < typed.length && typed[same] === word[same]) same++
  if (same === typed.length) return word.length > same + longestEnding ? Infinity : 0
  if (!most) return Infinity
  const rest = (left: number, right: number) => errorsIn(typed.slice(same + left), word.slice(same + right), most - 1)
  const isExchanged = typed[same] === word[same + 1] && typed[same + 1] === word[same]
  return 1 + Math.min(rest(1, 1), rest(0, 1), rest(1, 0), isExchanged ? rest(2, 2) : Infinity)
}
