import type { Database } from '../core/data/database.ts'
import { inTitle } from './searchIndex.ts'
import { longestWord, typedWords, type TypedWord } from './words.ts'

/** Shorter words have too many neighbours. */
const shortest = 4
/** So long a word may have two errors. */
const long = 8
/** "Pilow" is nearly "pillows", but "extra" has nothing to do with "entrance". */
const longestEnding = 2
/** Each of them has to be looked up. */
const mostNear = 20

/** What somebody may have meant by a word that isn't there, the likeliest first: one or two that the index has. */
export function wordsNear(db: Database, word: string): TypedWord[][] {
  // Nobody wants to see room 215 instead of 214.
  if (word.length < shortest || word.length > longestWord || /\d/.test(word)) return []
  const most = word.length < long ? 1 : 2
  const letter = word.codePointAt(0)!
  // Hardly anybody errs in the first letter, and to go through all words would take too long.
  const terms = ['', inTitle('')].flatMap(sign =>
    db.all<{ term: string; doc: number }>(
      'SELECT term, doc FROM searchTerms WHERE term >= ? AND term < ? AND length(term) BETWEEN ? AND ?',
      sign + String.fromCodePoint(letter),
      sign + String.fromCodePoint(letter + 1),
      sign.length + word.length - most,
      sign.length + word.length + most + longestEnding,
    ),
  )
  const near: { word: string; errors: number; count: number }[] = []
  for (const { term, doc } of terms) {
    const one = term.replace('!', '')
    const errors = errorsIn(word, one, most)
    if (errors <= most + 0.5) near.push({ word: one, errors, count: doc })
  }
  near.sort((a, b) => a.errors - b.errors || b.count - a.count)
  const words = [...new Set(near.map(one => one.word))].slice(0, mostNear)
  return [...inTwoWords(db, word), ...words.map(typedWords)]
}

/** Whoever looks for a "hairdryer" also means a "hair dryer", and by "aircon" the air conditioning. */
function inTwoWords(db: Database, word: string): TypedWord[][] {
  const isWord = (part: string) =>
    db.get('SELECT 1 FROM searchTerms WHERE term IN (?, ?)', part, inTitle(part)) !== undefined
  return Array.from(word, (_, at) => [word.slice(0, at), word.slice(at)] as const)
    .filter(([first, second]) => first.length >= 3 && second.length >= 3 && isWord(first))
    .map(([first, second]) => [...typedWords(first).map(one => ({ ...one, isWhole: true })), ...typedWords(second)])
}

/**
 * How many letters are missing, too many, wrong or exchanged with the next one; Infinity when more than `most`. A word that
 * goes on after what was typed is a little less likely.
 */
function errorsIn(typed: string, word: string, most: number): number {
  let same = 0
  while (same < typed.length && typed[same] === word[same]) same++
  if (same === typed.length) return word.length > same + longestEnding ? Infinity : word.length > same ? 0.5 : 0
  if (!most) return Infinity
  const rest = (left: number, right: number) => errorsIn(typed.slice(same + left), word.slice(same + right), most - 1)
  const isExchanged = typed[same] === word[same + 1] && typed[same + 1] === word[same]
  return 1 + Math.min(rest(1, 1), rest(0, 1), rest(1, 0), isExchanged ? rest(2, 2) : Infinity)
}
