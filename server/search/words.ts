import { foldWords, joinCompounds, otherSpellings, unspacedScripts, removeRoomWord } from '../../api/texts/words.ts'

const segmenter = new Intl.Segmenter('en', { granularity: 'word' })

/** Puts spaces between the words of scripts that have none, such as Chinese. */
const separateWords = (text: string): string =>
  text.replace(unspacedScripts, run => {
    const words = Array.from(segmenter.segment(run), ({ segment }) => segment)
    return ` ${words.join(' ')} `
  })

/** Words that are written as "check-in", "check in" and "checkin", also with other kinds of hyphens. */
const hyphenatedWords = /\b(check(?=.(?:in|out)\b)|wi(?=.fi\b)|w(?=.lan\b)|e(?=.mail)|a(?=\/c\b))[-\u2010\u2011 /]/gi
const withHyphens = (text: string): string => text.replace(hyphenatedWords, '$1-')
/** Writes "check-in" and the like as one word, which is also in the search index. */
export const withoutHyphens = (text: string): string => text.replace(hyphenatedWords, '$1')

/** A word with the apostrophes, hyphens and accents that belong to it. */
const word = /[\p{L}\p{N}\p{M}]+(?:['’`-][\p{L}\p{N}\p{M}]+)*/gu

/** Yields the words of a text, with their positions. */
export function* writtenWords(text: string): Generator<{ written: string; index: number }> {
  for (const { 0: written, index } of withHyphens(text).matchAll(word)) {
    const isSingleWord = written.search(unspacedScripts) < 0
    if (isSingleWord) {
      yield { written, index }
      continue
    }
    // Scripts such as Chinese have no spaces between words.
    for (const { segment, index: offset } of segmenter.segment(written)) {
      yield { written: segment, index: index + offset }
    }
  }
}

const allSpellings = (text: string): string[] => [...foldWords(text), ...otherSpellings(text), ...withoutArticle(text)]

/** Finds the word after a shortened article: "eau" in "l'eau" and "d'eau", "acqua" in "dell'acqua". */
const afterArticle = /(?<=(?<!\p{L})(?:[cdjlmnst]|qu|un|[a-z]{2,4}l)['’])\p{L}{3,}/giu
const withoutArticle = (text: string): string[] => foldWords(text.match(afterArticle)?.join(' ') ?? '')

/**
 * Maximum number of letters that are indexed of a text, without repeated words. A book has as many. Of longer texts,
 * such as lists of codes, only the beginning is indexed.
 */
const maxIndexedLetters = 50_000
/** Maximum number of indexed words of a text, and of their endings. Only lists of codes have more. */
const maxWordsInText = 6_000

/** Returns each word of a text once, in all its spellings. */
export function wordsOf(written: string): string[] {
  const text = withHyphens(written)
  const pieces = new Set<string>()
  let remainingLetters = maxIndexedLetters
  let position = 0
  // Splitting the whole text first would take four times as long, and block other requests.
  while (position < text.length && remainingLetters > 0) {
    const nextSpace = text.indexOf(' ', position)
    const piece = text.slice(position, nextSpace < 0 ? text.length : nextSpace)
    position += piece.length + 1
    if (pieces.has(piece)) continue
    pieces.add(piece.slice(0, remainingLetters))
    remainingLetters -= piece.length
  }
  // Convert full-width characters to normal ones: digits beside Chinese characters are often typed in full width.
  const normalizedText = [...pieces].join(' ').normalize('NFKC')
  const spellings = new Set(allSpellings(separateWords(normalizedText)))
  return [...spellings].slice(0, maxWordsInText)
}

/** The minimum length for finding a part of a word: "salat" finds "Kartoffelsalat", and "池" finds "游泳池". */
const minPartLength = (word: string): number => (/^[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}]/u.test(word) ? 1 : 4)
export const matchesInside = (word: string): boolean => word.length >= minPartLength(word)
/** Maximum length of a word. Longer strings aren't words, and would have too many endings for the memory. */
export const maxWordLength = 60

/**
 * Returns the endings of long words, such as "salat" of "kartoffelsalat". The index only finds beginnings of words, so
 * it needs these for finding an inner part.
 */
export function endingsOf(words: string[]): string[] {
  const endings = new Set<string>()
  for (const word of words) {
    const minLength = minPartLength(word)
    const hasParts = word.length >= 2 * minLength && word.length <= maxWordLength && !/\d/.test(word)
    if (!hasParts) continue
    const firstStart = Math.max(1, minLength - 1)
    for (let start = firstStart; start <= word.length - minLength; start++) endings.add(word.slice(start))
    if (endings.size > maxWordsInText) break
  }
  return [...endings]
}

/** A word of the search text. Its `spellings` also match longer words that begin with them. */
export interface TypedWord {
  spellings: string[]
  /** The word with other endings: "beeps" for "beeping", "lampe" for "lampen". These match only whole words. */
  forms: string[]
}

/** Whether a search word matches only whole words. Words of two letters do: "AC" has nothing to do with "access". */
export const isWholeWordOnly = (word: string): boolean => /^[a-z]{2}$/.test(word)

/** Maximum number of words in a search. Nobody types more, and further ones are ignored. */
const maxTypedWords = 20

/**
 * Maximum number of words if the user searches only for stop words. These are in nearly every entry, so each makes the
 * search slower.
 */
const maxStopWords = 2

/** Stop words: they are in every text, and say nothing about what the user is looking for. */
const stopWords = new Set(
  `a an and are as at be by can do does find for from get how i if in is my of on or our that the there this to was we what
   when where which who why with you your aber am an auf aus bei das dem den der des die ein eine einem einen einer es finde
   fur gibt hat ich im ist kann man mit nach nr oder sich sie sind und vom von wann warum was wenn wer wie wir wird wo zu zum
   zur de la les un une du et dans avec el los las del para por il gli della het een voor 的 了 在 是 吗`.split(/\s+/),
)

/** "Where's" and "wheres" count as "where". */
const isStopWord = (word: string) => stopWords.has(word) || stopWords.has(word.replace(/s$/, ''))

const endings = ['', 'e', 's', 'es', 'n', 'en', 'er', 'ern', 'ed', 'ing', 't', 'y', 'ies']
const lastLetters = /(?:ies|ing|ern|es|en|er|ed|e|s|n|t|y)$/
const minStemLength = 3

/** Returns a word with other endings, without those that begin with the word: these are found anyway. */
function otherForms(word: string): string[] {
  if (isWholeWordOnly(word)) return [`${word}s`]
  const stem = word.replace(lastLetters, '')
  if (stem.length < minStemLength || !/^[a-z]+$/.test(word)) return []
  // Reduce a double letter at the end to one: "dripping" has one letter more than "drips".
  const shortStem = stem.replace(/([bdglmnprt])\1$/, '$1')
  const longStem = stem + stem.at(-1)
  const forms = new Set(endings.flatMap(ending => [stem + ending, shortStem + ending]))
  forms.add(`${longStem}ed`).add(`${longStem}ing`)
  return [...forms].filter(form => !form.startsWith(word))
}

/** Returns the words of a search. Stop words and single letters are left out, unless there is nothing else. */
export function typedWords(text: string): TypedWord[] {
  /** What was typed, by its usual spelling, so that repeated words count once. */
  const typedTexts = new Map<string, string>()
  for (const piece of separateWords(removeRoomWord(text)).match(/[\p{L}\p{N}\p{M}'’`]+/gu) ?? []) {
    const [word] = foldWords(piece)
    if (word !== undefined) typedTexts.set(word, piece)
  }
  const isSingleLetter = (word: string) => /^[a-z\p{sc=Hira}]$/u.test(word)
  const words = [...typedTexts.keys()]
  const meaningfulWords = words.filter(word => !isStopWord(word) && !isSingleLetter(word))
  const searchedWords = meaningfulWords.length ? meaningfulWords.slice(0, maxTypedWords) : words.slice(0, maxStopWords)
  const searchedTexts = searchedWords.map(word => typedTexts.get(word)!)
  return searchedTexts.map((piece, index) => {
    const spellings = allSpellings(piece)
    const previousPiece = searchedTexts[index - 1]
    // "Mini bar" also finds "minibar", which begins with the first word.
    if (previousPiece) spellings.push(...joinCompounds(`${previousPiece}-${piece}`))
    return { spellings, forms: spellings.flatMap(otherForms) }
  })
}

/** Returns the typed words that a word of a text matches. */
export function matchingWords(word: string, typed: TypedWord[]): TypedWord[] {
  const writtenSpellings = allSpellings(word.normalize('NFKC'))
  return typed.filter(({ spellings, forms }) =>
    writtenSpellings.some(
      written => forms.includes(written) || spellings.some(spelling => matchesSpelling(written, spelling)),
    ),
  )
}

/** Whether a word begins with the typed one or, if that is long enough, contains it. */
function matchesSpelling(written: string, typedSpelling: string): boolean {
  if (isWholeWordOnly(typedSpelling)) return written === typedSpelling
  return matchesInside(typedSpelling) ? written.includes(typedSpelling) : written.startsWith(typedSpelling)
}
