/** Letters that don't come apart into a plain one and its accent. */
const ligatures: Record<string, string> = { ß: 'ss', æ: 'ae', œ: 'oe', ø: 'o', ł: 'l', đ: 'd', ð: 'd', þ: 'th', ı: 'i' }
const spelledOut: Record<string, string> = { ä: 'ae', ö: 'oe', ü: 'ue' }

const isPlain = (text: string) => /^[\0-\x7f]*$/.test(text)

/** The words of a text in small letters without accents. Nothing but letters and digits is left. */
export function foldWords(text: string): string[] {
  const small = text.toLowerCase()
  if (isPlain(small)) return small.replace(/['`]/g, '').match(/[a-z0-9]+/g) ?? []
  const plain = small
    .normalize('NFD')
    .replace(/[\p{M}'’`]/gu, '')
    .replace(/[ßæœøłđðþı]/g, letter => ligatures[letter]!)
  return plain.match(/[\p{L}\p{N}]+/gu) ?? []
}

/** "Müller" is also written as "Mueller". */
function otherSpellings(text: string): string[] {
  if (isPlain(text)) return []
  const words = text.normalize('NFC').match(/[\p{L}\p{N}]*[äöü][\p{L}\p{N}]*/giu) ?? []
  return words.flatMap(word => foldWords(word.replace(/[äöü]/gi, letter => spelledOut[letter.toLowerCase()]!)))
}

export const allSpellings = (text: string): string[] => [...foldWords(text), ...otherSpellings(text)]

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
