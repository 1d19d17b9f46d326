import { foldWords, inOneWord, otherSpellings, withoutBlanks, withoutRoom } from '../../api/texts/words.ts'

const segmenter = new Intl.Segmenter('en', { granularity: 'word' })

const withBlanks = (text: string): string =>
  text.replace(withoutBlanks, run => ` ${Array.from(segmenter.segment(run), ({ segment }) => segment).join(' ')} `)

/** What every hotel writes as "check-in", "check in" and "checkin"; texts from elsewhere have hyphens of other sorts. */
const apart = /\b(check(?=.(?:in|out)\b)|wi(?=.fi\b)|w(?=.lan\b)|e(?=.mail)|a(?=\/c\b))[-\u2010\u2011 /]/gi
const withHyphens = (text: string): string => text.replace(apart, '$1-')
/** What the index has as one word. */
export const withoutHyphens = (text: string): string => text.replace(apart, '$1')

/** A word with the apostrophes, hyphens and accents that belong to it. */
const word = /[\p{L}\p{N}\p{M}]+(?:['’`-][\p{L}\p{N}\p{M}]+)*/gu

/** The words of a text, and where each begins. */
export function* writtenWords(text: string): Generator<{ written: string; index: number }> {
  for (const { 0: written, index } of withHyphens(text).matchAll(word)) {
    if (written.search(withoutBlanks) < 0) yield { written, index }
    else for (const one of segmenter.segment(written)) yield { written: one.segment, index: index + one.index }
  }
}

const allSpellings = (text: string): string[] => [...foldWords(text), ...otherSpellings(text), ...withoutArticle(text)]

/** "L'eau", "d'eau" and "dell'acqua" are about "eau" and "acqua". */
const afterArticle = /(?<=(?<!\p{L})(?:[cdjlmnst]|qu|un|[a-z]{2,4}l)['’])\p{L}{3,}/giu
const withoutArticle = (text: string): string[] => foldWords(text.match(afterArticle)?.join(' ') ?? '')

/** Letters of different words, as many as a book has. What has more, such as a list of codes, is found by the first of them. */
const mostLetters = 50_000
/** Of both words and endings. Only lists of codes have as many. */
const mostInText = 6_000

/** Each word of a long text once. */
export function wordsOf(written: string): string[] {
  const text = withHyphens(written)
  const pieces = new Set<string>()
  let left = mostLetters
  let at = 0
  // To split a whole book first takes four times as long, and others wait.
  while (at < text.length && left > 0) {
    const blank = text.indexOf(' ', at)
    const piece = text.slice(at, blank < 0 ? text.length : blank)
    at += piece.length + 1
    if (pieces.has(piece)) continue
    pieces.add(piece.slice(0, left))
    left -= piece.length
  }
  // Beside Chinese letters, digits are often as wide as those.
  const plain = [...pieces].join(' ').normalize('NFKC')
  return [...new Set(allSpellings(withBlanks(plain)))].slice(0, mostInText)
}

/** So many letters find a word from within: "salat" finds "Kartoffelsalat", and "池" finds "游泳池". */
const shortestEnding = (word: string): number => (/^[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}]/u.test(word) ? 1 : 4)
export const isFoundWithin = (word: string): boolean => word.length >= shortestEnding(word)
/** What is longer is no word, and would have more endings than the memory can hold. */
export const longestWord = 60

/** What long words can still begin with when their first letters are left out. */
export function endingsOf(words: string[]): string[] {
  const endings = new Set<string>()
  for (const word of words) {
    const shortest = shortestEnding(word)
    if (word.length < 2 * shortest || word.length > longestWord || /\d/.test(word)) continue
    for (let at = shortest - 1 || 1; at <= word.length - shortest; at++) endings.add(word.slice(at))
    if (endings.size > mostInText) break
  }
  return [...endings]
}

/** One typed word, in each way in which it may be written. What only goes on after a spelling is found as well. */
export interface TypedWord {
  spellings: string[]
  /** With another ending: "beeps" for "beeping", "lampe" for "lampen". */
  forms: string[]
}

/** What goes on after two letters has nothing to do with them: "AC" and "access". */
export const isWhole = (word: string): boolean => /^[a-z]{2}$/.test(word)

/** More than anybody types; what follows is ignored. */
const mostWords = 20

/** Each of them is in nearly everything, and takes its time. */
const mostLittleWords = 2

/** They stand in every text, and tell nothing of what somebody looks for. */
const littleWords = new Set(
  `a an and are as at be by can do does find for from get how i if in is my of on or our that the there this to was we what
   when where which who why with you your aber am an auf aus bei das dem den der des die ein eine einem einen einer es finde
   fur gibt hat ich im ist kann man mit nach nr oder sich sie sind und vom von wann warum was wenn wer wie wir wird wo zu zum
   zur de la les un une du et dans avec el los las del para por il gli della het een voor 的 了 在 是 吗`.split(/\s+/),
)

/** "Where's" and "wheres" are no more than "where". */
const isLittle = (word: string) => littleWords.has(word) || littleWords.has(word.replace(/s$/, ''))

const endings = ['', 'e', 's', 'es', 'n', 'en', 'er', 'ern', 'ed', 'ing', 't', 'y', 'ies']
const lastLetters = /(?:ies|ing|ern|es|en|er|ed|e|s|n|t|y)$/
const shortestStem = 3

function otherForms(word: string): string[] {
  if (isWhole(word)) return [`${word}s`]
  const stem = word.replace(lastLetters, '')
  if (stem.length < shortestStem || !/^[a-z]+$/.test(word)) return []
  // "Dripping" has one letter more than "drips".
  const single = stem.replace(/([bdglmnprt])\1$/, '$1')
  const forms = [
    ...endings.flatMap(end => [stem + end, single + end]),
    ...['ed', 'ing'].map(end => stem + stem.at(-1) + end),
  ]
  return [...new Set(forms)].filter(form => !form.startsWith(word))
}

/** What somebody looks for, without little words beside others. */
export function typedWords(text: string): TypedWord[] {
  const pieces = withBlanks(withoutRoom(text)).match(/[\p{L}\p{N}\p{M}'’`]+/gu) ?? []
  const words = new Map(pieces.map(piece => [foldWords(piece)[0], piece]))
  words.delete(undefined)
  const all = [...words]
  const telling = all.filter(([word]) => !isLittle(word!) && !/^[a-z\p{sc=Hira}]$/u.test(word!))
  const chosen = telling.length ? telling.slice(0, mostWords) : all.slice(0, mostLittleWords)
  return chosen.map(([, piece], at) => {
    const [, before] = chosen[at - 1] ?? []
    // "Mini bar" is also written as "minibar", which begins with the first of them.
    const spellings = [...allSpellings(piece), ...(before ? inOneWord(`${before}-${piece}`) : [])]
    return { spellings, forms: spellings.flatMap(otherForms) }
  })
}

/** Which of the typed words a word of a text stands for. */
export function typedIn(word: string, typed: TypedWord[]): TypedWord[] {
  const written = allSpellings(word.normalize('NFKC'))
  const fits = (one: string) =>
    written.some(
      whole => whole === one || (!isWhole(one) && whole.startsWith(one)) || (isFoundWithin(one) && whole.includes(one)),
    )
  return typed.filter(({ spellings, forms }) => spellings.some(fits) || written.some(whole => forms.includes(whole)))
}
