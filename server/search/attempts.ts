import { removeRoomWord } from '../../api/texts/words.ts'
import type { Database } from '../core/data/database.ts'
import { secondsPerDay, unixNow } from '../core/time/time.ts'
import { guessWords } from './similarWords.ts'
import { codeTerm, endingTerm, scopeTerm, titleTerm } from './searchIndex.ts'
import { matchesInside, isWholeWordOnly, type TypedWord } from './words.ts'

/** In Unix seconds, `end` excluded. */
export interface Period {
  start?: number
  end?: number
}

export interface SearchQuery {
  text: string
  typed: TypedWord[]
  quorlIDs: number[]
  list?: string
  period: Period
  byTime: boolean
  /** If no entry has all words, return those with similar words, or with all words but one. */
  mayGuess: boolean
  /** Where the page starts: `next` of the previous page. */
  first?: string
}

export interface RankedQuery extends Period {
  match: string
}

/** Searches with more words get no guesses: in a long sentence, leaving out one word makes no difference. */
const maxGuessedWords = 5

/** A search with the words that are highlighted in its results. */
interface Attempt {
  typed: TypedWord[]
  queries: RankedQuery[]
}

/** Returns the queries of an attempt: see `findEntries`. Returns undefined if there are no guesses for this search. */
export async function createAttempt(db: Database, query: SearchQuery, attempt: number): Promise<Attempt | undefined> {
  const { text, typed, byTime, mayGuess } = query
  if (attempt === 0) return { typed, queries: byTime ? [{ match: matchAnywhere(typed) }] : rankedQueries(text, typed) }
  if (!mayGuess || typed.length > maxGuessedWords) return undefined
  if (attempt === 2) return { typed, queries: withoutOneWord(typed, byTime) }

  const guessedWords: TypedWord[] = []
  for (const word of typed) guessedWords.push(...(await guessWords(db, word)))
  return { typed: guessedWords, queries: guessQueries(guessedWords, byTime) }
}

/** Returns the queries for guessed words. Users with such a name come first, unless the results are sorted by time. */
function guessQueries(guessedWords: TypedWord[], byTime: boolean): RankedQuery[] {
  const anywhere = matchAnywhere(guessedWords)
  if (byTime) return [{ match: anywhere }]
  const person = `(${personTerm} AND ${matchAll(guessedWords, titleTerms)})`
  return [{ match: person }, { match: `${anywhere} NOT ${person}` }]
}

/** Quotes a term. It can't contain query syntax: it consists of a prefix, letters and digits, whatever was typed. */
const exactTerm = (word: string) => `"${word}"`
const personTerm = exactTerm(scopeTerm('user'))
/**
 * Returns a term that also finds longer words. A single letter doesn't, since nearly every entry has a word that begins
 * with it.
 */
const prefixTerm = (word: string) => (/^\W?\w$/.test(word) ? exactTerm(word) : `"${word}"*`)
/** Like `prefixTerm`, but two letters don't find longer words, either. Names of people use `prefixTerm`. */
const spelledTerm = (word: string) => (isWholeWordOnly(word.replace(/^\W/, '')) ? exactTerm(word) : prefixTerm(word))

/** Returns the conditions that limit a search to these hotels, and to a list. */
export function scopeTerms(db: Database, { quorlIDs, list }: SearchQuery): string[] {
  const terms: string[] = []
  const { count: hotelCount } = db.get<{ count: number }>('SELECT count(*) AS count FROM quorls')!
  // For users with access to most hotels, it is faster to search in all, and to leave out the others afterwards.
  if (quorlIDs.length <= hotelCount / 2) {
    const hotelTerms = quorlIDs.map(ID => exactTerm(scopeTerm(ID)))
    terms.push(`(${hotelTerms.join(' OR ')})`)
  }
  if (list) terms.push(exactTerm(scopeTerm(list)))
  return terms
}

/** Returns a condition for entries with each typed word, in one of the forms that `termsFor` returns. */
function matchAll(typed: TypedWord[], termsFor: (word: TypedWord) => string[]): string {
  const conditions = typed.map(word => `(${termsFor(word).join(' OR ')})`)
  return `(${conditions.join(' AND ')})`
}

/** Returns the terms for a word in titles. */
const titleTerms = ({ spellings, forms }: TypedWord) => [
  ...spellings.map(titleTerm).map(spelledTerm),
  ...forms.map(titleTerm).map(exactTerm),
]

/** Returns the terms for a word in titles and other texts, also within a longer word. */
function anyTerms(word: TypedWord): string[] {
  const terms = titleTerms(word)
  for (const spelling of word.spellings) {
    terms.push(spelledTerm(spelling))
    if (matchesInside(spelling)) terms.push(spelledTerm(endingTerm(spelling)))
  }
  for (const form of word.forms) terms.push(exactTerm(form))
  return terms
}
const matchAnywhere = (typed: TypedWord[]) => matchAll(typed, anyTerms)

const hasDigit = ({ spellings: [word = ''] }: TypedWord) => /\d/.test(word)

/**
 * Finds entries with all words but one: "lady in 214" also finds a lady elsewhere, and other entries in 214. Those that
 * lack a word come first, and those that lack a number last.
 */
function withoutOneWord(typed: TypedWord[], byTime: boolean): RankedQuery[] {
  if (typed.length < 2) return []
  /** Returns a condition for entries that lack one of these words, but have all others. */
  const matchWithoutOneOf = (words: TypedWord[]) =>
    words.map(word => matchAnywhere(typed.filter(other => other !== word))).join(' OR ')
  const numbers = typed.filter(hasDigit)
  const otherWords = typed.filter(word => !hasDigit(word))
  const isMixed = numbers.length > 0 && otherWords.length > 0
  if (byTime || !isMixed) return [{ match: matchWithoutOneOf(typed) }]
  const withoutWord = matchWithoutOneOf(otherWords)
  const withoutNumber = matchWithoutOneOf(numbers)
  return [{ match: withoutWord }, { match: `(${withoutNumber}) NOT (${withoutWord})` }]
}

/** Entries from this period rank higher: after two days off, users search for what has happened in the meantime. */
const recentSeconds = 3 * secondsPerDay

/**
 * Returns the queries for all typed words. Hits come in this order, and within a query the newest first:
 *
 * 0. Recent entries in the room with exactly this name ("214"). The entry with this number ("#12"), however old.
 * 1. Users with this name.
 * 2. Handbook articles with these words in the title.
 * 3. Handbook articles with other forms of the words in the title: "lamps" or "lampshade" for "lamp".
 * 4. Recent entries with the words anywhere.
 * 5. Like 0, but older.
 * 6. Older entries with these words in the title.
 * 7. Older entries with other forms of the words in the title.
 * 8. Older entries that only mention the words.
 *
 * The names of location, category and tags count as title. No hit comes twice: each query excludes the previous ones
 * with NOT, unless their periods differ anyway. So if you change one, also check those below.
 */
function rankedQueries(text: string, typed: TypedWord[]): RankedQuery[] {
  // Some hotels have rooms with the name "Room 214", so search with and without "Room".
  const code = `(${exactTerm(codeTerm(text))} OR ${exactTerm(codeTerm(removeRoomWord(text)))})`
  const namedPerson = matchAll(typed, ({ spellings }) => spellings.map(titleTerm).map(prefixTerm))
  const person = `(${personTerm} AND ${namedPerson})`
  const exactTitle = matchAll(typed, ({ spellings }) => spellings.map(titleTerm).map(exactTerm))
  const title = matchAll(typed, titleTerms)
  const anywhere = matchAnywhere(typed)
  // Handbook articles stay valid, however old they are.
  const article = `(${exactTerm(scopeTerm('article'))} AND ${title})`
  const recentStart = unixNow() - recentSeconds
  // "#12" is a single entry, however old it is.
  const codeStart = /^\s*#/.test(text) ? 0 : recentStart
  return [
    { match: code, start: codeStart },
    { match: `${person} NOT ${code}` },
    { match: `(${article} AND ${exactTitle}) NOT ${code}` },
    { match: `${article} NOT (${code} OR ${exactTitle})` },
    // Recent mentions come before old titles: a hundred old requests for a taxi would hide the latest note about one.
    { match: `${anywhere} NOT (${code} OR ${person} OR ${article})`, start: recentStart },
    { match: code, end: codeStart },
    { match: `${exactTitle} NOT (${code} OR ${person} OR ${article})`, end: recentStart },
    { match: `${title} NOT (${code} OR ${person} OR ${article} OR ${exactTitle})`, end: recentStart },
    { match: `${anywhere} NOT (${code} OR ${person} OR ${title})`, end: recentStart },
  ]
}
