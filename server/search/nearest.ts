import { nextTurn } from '../core/aside/nextTurn.ts'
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
/** To read a word, SQLite counts what has it: mostly little, but some are in every entry. */
const fewAtOnce = 50
/** In milliseconds. Whoever paused after each few would wait as often for all others. */
const longestStep = 5

/**
 * What somebody may have meant by a word: all that is nearly the same, or two words that she has written as one. That is
 * why it becomes two, and the whole word stands for each of them.
 */
export async function meantBy(db: Database, word: TypedWord): Promise<TypedWord[]> {
  const [typed = ''] = word.spellings
  // Nobody wants to see room 215 instead of 214.
  if (typed.length < shortest || typed.length > longestWord || /\d/.test(typed)) return [word]
  // As whole words: what only begins with one would tell her that the word itself stands where she may not read.
  const forms = [...word.forms, ...(await wordsNear(db, typed))]
  // A "hairdryer" is also a "hair dryer", and by "aircon" people mean the air conditioning.
  const parts = Array.from(typed, (_, at) => [typed.slice(0, at), typed.slice(at)] as const).slice(3, -2)
  return [
    { spellings: word.spellings, forms: [...forms, ...parts.map(([first]) => first)] },
    { spellings: [...word.spellings, ...parts.map(([, second]) => second)], forms },
  ]
}

/** The likeliest first. Hardly anybody errs in the first letter, and all words are too many. */
async function wordsNear(db: Database, typed: string): Promise<string[]> {
  const most = typed.length < long ? 1 : 2
  const letter = typed.codePointAt(0)!
  const near = new Map<string, number>()
  let start = -Infinity
  for (const sign of ['', inTitle('')]) {
    const end = sign + String.fromCodePoint(letter + 1)
    let last: string | undefined = sign + String.fromCodePoint(letter)
    while (last) {
      if (performance.now() - start > longestStep) {
        await nextTurn()
        start = performance.now()
      }
      const terms: { term: string }[] = db.all(
        'SELECT term FROM searchTerms WHERE term > ? AND term < ? ORDER BY term LIMIT ?',
        last,
        end,
        fewAtOnce,
      )
      for (const { term } of terms) {
        const word = term.slice(sign.length)
        const errors = word.length > typed.length + most + longestEnding ? Infinity : errorsIn(typed, word, most)
        if (errors <= most) near.set(word, errors)
      }
      last = terms.at(-1)?.term
    }
  }
  return [...near.keys()].sort((a, b) => near.get(a)! - near.get(b)!).slice(0, mostNear)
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
