import { withoutRoom } from '../../api/texts/words.ts'
import { nextTurn } from '../core/aside/nextTurn.ts'
import type { Database } from '../core/data/database.ts'
import { Refusal } from '../core/refusal.ts'
import { day, unixNow } from '../core/time/time.ts'
import type { EntryPlace } from '../entries/entry.ts'
import { meantBy } from './nearest.ts'
import { asCode, asEnding, firstID, inPlace, inTitle } from './searchIndex.ts'
import { isFoundWithin, isWhole, type TypedWord } from './words.ts'

export interface Wish {
  text: string
  typed: TypedWord[]
  quorlIDs: number[]
  list?: string
  /** Unix seconds: from the first to before the second. */
  period: { start?: number; end?: number }
  byTime: boolean
  /** Where nothing has all the words, what has all but one is better than nothing. */
  mayGuess: boolean
  first?: string
}

interface Row extends EntryPlace {
  rowID: number
}

interface Step {
  match: string
  /** Unix seconds: from the first to before the second. */
  start?: number
  end?: number
}

const pageSize = 25
/** Where she may not read them all, more are looked through at once: each look costs the same. */
const largeLook = 100
/** Somebody who may read next to nothing gets a short page rather than a long wait. */
const mostRead = 1000

/**
 * A page of what has all the typed words, the best first, and of equal ones the newest; or of guesses, where nothing has
 * them. `open` decides what may be shown: it gives nothing for the rest.
 */
export async function findPlaces<Found>(db: Database, wish: Wish, open: (place: EntryPlace) => Found | undefined) {
  const places = scope(db, wish)
  const cursor = readCursor(wish.first)
  let way = -1
  for await (const { typed, steps } of waysTo(db, wish)) {
    if (++way < cursor.way) continue
    const { next, ...page } = await lookThrough(db, { ...wish, places, steps, cursor }, open)
    if (page.found.length || page.showMore || wish.first) {
      return { ...page, next: `${way}.${next}`, typed, isGuess: way > 0 }
    }
  }
  return { found: [], showMore: false }
}

/** More are a sentence, and then one word less makes no difference. */
const mostGuessed = 5

/** What is looked for, until something has it: what was typed, then what may have been meant. */
async function* waysTo(db: Database, { text, typed, byTime, mayGuess }: Wish) {
  yield { typed, steps: byTime ? [{ match: anywhere(typed) }] : stepsTo(text, typed) }
  if (!mayGuess || typed.length > mostGuessed) return
  const meant: TypedWord[] = []
  for (const word of typed) meant.push(...(await meantBy(db, word)))
  const match = anywhere(meant)
  const person = `(${isPerson} AND ${all(meant, inAnyTitle)})`
  yield { typed: meant, steps: byTime ? [{ match }] : [{ match: person }, { match: `${match} NOT ${person}` }] }
  yield { typed, steps: loosely(typed, byTime) }
}

interface Look extends Pick<Wish, 'period'> {
  places: string[]
  steps: Step[]
  cursor: { step: number; before: number }
}

/** Between two looks others have their answers. */
async function lookThrough<Found>(
  db: Database,
  { places, steps, cursor, period: { start, end } }: Look,
  open: (place: EntryPlace) => Found | undefined,
) {
  // What has no time is in no period.
  const least = firstID(start ?? (end === undefined ? 0 : 1))
  let { step, before } = cursor
  const found: Found[] = []
  let read = 0
  const page = (showMore: boolean) => ({ found, next: `${step}.${before}`, showMore })
  while (read < mostRead && step < steps.length) {
    await nextTurn()
    const look = read ? largeLook : pageSize
    const { match, ...span } = steps[step]!
    // Numbers arrive as fractions, and by those the index can't skip anything.
    const rows = db.all<Row>(
      `SELECT searchPlaces.ID AS rowID, kind, entryID AS ID, dayID
       FROM searchWords CROSS JOIN searchPlaces ON searchPlaces.ID = searchWords.rowid
       WHERE searchWords MATCH ?
         AND searchWords.rowid >= CAST(? AS INTEGER) AND searchWords.rowid < CAST(? AS INTEGER)
       ORDER BY searchWords.rowid DESC LIMIT ?`,
      [`(${match})`, ...places].join(' AND '),
      Math.max(least, firstID(span.start ?? 0)),
      Math.min(before, firstID(end ?? latest), firstID(span.end ?? latest)),
      look,
    )
    read += rows.length
    for (const { rowID, ...place } of rows) {
      const one = open(place)
      if (one) found.push(one)
      before = rowID
      if (found.length === pageSize) return page(true)
    }
    if (rows.length < look) [step, before] = [step + 1, firstID(latest)]
  }
  return page(step < steps.length)
}

/** Beyond every time that there is. */
const latest = 2 ** 32

function readCursor(text: string | undefined) {
  if (!text) return { way: 0, step: 0, before: firstID(latest) }
  const [, way, step, before] = /^([0-2])\.(\d)\.(\d{1,16})$/.exec(text) ?? []
  if (!before) throw new Refusal(400, 'This list has changed. Please load it again.')
  return { way: Number(way), step: Number(step), before: Number(before) }
}

/** Between the quotes stand a sign, letters and digits, whatever was typed: nobody can say anything else here. */
const exactly = (word: string) => `"${word}"`
const isPerson = exactly(inPlace('user'))
/** Nearly everything has a word that begins with a certain letter: a single one is looked for as it stands. */
const beginning = (word: string) => (/^\W?\w$/.test(word) ? exactly(word) : `"${word}"*`)
/** Of two letters, only names go on. */
const spelled = (word: string) => (isWhole(word.replace(/^\W/, '')) ? exactly(word) : beginning(word))

function scope(db: Database, { quorlIDs, list }: Wish): string[] {
  const { count } = db.get<{ count: number }>('SELECT count(*) AS count FROM quorls')!
  // Whoever works nearly everywhere is faster served by leaving the few others out afterwards.
  const quorls = quorlIDs.length > count / 2 ? [] : [`(${quorlIDs.map(ID => exactly(inPlace(ID))).join(' OR ')})`]
  return [...quorls, ...(list ? [exactly(inPlace(list))] : [])]
}

/** All typed words have to be there, each as one of these. */
const all = (typed: TypedWord[], termsFor: (word: TypedWord) => string[]) =>
  `(${typed.map(word => `(${termsFor(word).join(' OR ')})`).join(' AND ')})`

const inAnyTitle = ({ spellings, forms }: TypedWord) => [
  ...spellings.map(inTitle).map(spelled),
  ...forms.map(inTitle).map(exactly),
]
const anywhere = (typed: TypedWord[]) =>
  all(typed, word => [
    ...inAnyTitle(word),
    ...word.spellings.flatMap(one => [one, ...(isFoundWithin(one) ? [asEnding(one)] : [])]).map(spelled),
    ...word.forms.map(exactly),
  ])

const isNumber = ({ spellings: [word = ''] }: TypedWord) => /\d/.test(word)

/** "Lost scarf", "lady in 214": where nothing has all the words, one of them may be too many, and the room is the last. */
function loosely(typed: TypedWord[], byTime: boolean): Step[] {
  if (typed.length < 2) return []
  const withoutOneOf = (some: TypedWord[]) => some.map(word => anywhere(typed.filter(one => one !== word))).join(' OR ')
  const groups = byTime ? [typed] : [typed.filter(word => !isNumber(word)), typed.filter(isNumber)]
  const [first = '', second] = groups.filter(some => some.length).map(withoutOneOf)
  return [{ match: first }, ...(second ? [{ match: `(${second}) NOT (${first})` }] : [])]
}

/** Whoever comes back from two days off asks for what has gone on meanwhile. */
const recent = 3 * day

/** From what is meant most likely to what only mentions the words; none has what stands in one before it. */
function stepsTo(text: string, typed: TypedWord[]): Step[] {
  // Some hotels call it "Room 214" themselves.
  const code = `(${[text, withoutRoom(text)].map(one => exactly(asCode(one))).join(' OR ')})`
  const person = `(${isPerson} AND ${all(typed, ({ spellings }) => spellings.map(inTitle).map(beginning))})`
  const title = all(typed, ({ spellings }) => spellings.map(inTitle).map(exactly))
  const inTitles = all(typed, inAnyTitle)
  // What the handbook says of a thing holds, however old it is.
  const article = `(${exactly(inPlace('article'))} AND ${inTitles})`
  const start = unixNow() - recent
  // "#12" is a single entry, however old it is.
  const codeStart = /^\s*#/.test(text) ? 0 : start
  return [
    { match: code, start: codeStart },
    { match: `${person} NOT ${code}` },
    { match: `(${article} AND ${title}) NOT ${code}` },
    { match: `${article} NOT (${code} OR ${title})` },
    // A hundred old requests for a taxi would hide what the last shift has said of one.
    { match: `${anywhere(typed)} NOT (${code} OR ${person} OR ${article})`, start },
    { match: code, end: codeStart },
    { match: `${title} NOT (${code} OR ${person} OR ${article})`, end: start },
    { match: `${inTitles} NOT (${code} OR ${person} OR ${article} OR ${title})`, end: start },
    { match: `${anywhere(typed)} NOT (${code} OR ${person} OR ${inTitles})`, end: start },
  ]
}
