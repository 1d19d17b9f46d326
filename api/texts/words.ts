/** Letters that Unicode normalization doesn't split into a plain letter and an accent. */
const ligatures: Record<string, string> = { ß: 'ss', æ: 'ae', œ: 'oe', ø: 'o', ł: 'l', đ: 'd', ð: 'd', þ: 'th', ı: 'i' }
const umlauts: Record<string, string> = { ä: 'ae', ö: 'oe', ü: 'ue' }

const isPlain = (text: string) => /^[\0-\x7f]*$/.test(text)

/** Converts Arabic, Persian and Thai digits to 0-9, since phones in these languages type them. */
export const plainDigits = (text: string): string =>
  text.replace(/[٠-٩۰-۹๐-๙]/g, digit => String(digit.charCodeAt(0) % 16))

/** Returns the words of a text in lower case, without accents and punctuation. */
export function foldWords(text: string): string[] {
  const small = text.toLowerCase()
  if (isPlain(small)) return small.replace(/['`]/g, '').match(/[a-z0-9]+/g) ?? []
  const plain = plainDigits(small)
    .normalize('NFD')
    .replace(/[\p{M}'’`]/gu, '')
    .replace(/[ßæœøłđðþı]/g, letter => ligatures[letter]!)
  return plain.match(/[\p{L}\p{N}]+/gu) ?? []
}

/** Matches text in scripts without spaces between words: Chinese, Japanese, Thai, Lao, Khmer and Burmese. */
export const unspacedScripts =
  /[\p{scx=Han}\p{scx=Hira}\p{scx=Kana}\p{scx=Thai}\p{scx=Laoo}\p{scx=Khmr}\p{scx=Mymr}]+/gu

/**
 * Returns the string to search for in order to find words that begin with `word`. The searched text has a space before
 * each of its folded words.
 */
export const wordStart = (word: string): string => (word.search(unspacedScripts) < 0 ? ` ${word}` : word)

/** Returns a sort key for titles, in which chapter 2 comes before chapter 10. */
export const titleSortKey = (title: string): string =>
  foldWords(title)
    .join(' ')
    .replace(/\d+/g, digits => digits.padStart(8, '0'))

/**
 * Capitalizes the first letter, except in Georgian: its capitals are only used for whole lines, and few fonts have
 * them.
 */
export const ucfirst = (text: string | number, language = 'en'): string =>
  String(text).replace(/^[^\p{Script=Georgian}]/u, letter => letter.toLocaleUpperCase(language))

/** Returns the hyphenated words of a text without their hyphens, since "Key-card" is also written as "keycard". */
export function joinCompounds(text: string): string[] {
  const compounds = text.split(' ').filter(piece => /\p{L}-\p{L}/u.test(piece))
  return foldWords(compounds.join(' ').replaceAll('-', ''))
}

function spelledOutUmlauts(text: string): string[] {
  if (isPlain(text)) return []
  const words = text.normalize('NFC').match(/[\p{L}\p{N}]+/gu) ?? []
  const spelled = words.filter(word => /[äöü]/i.test(word))
  return foldWords(spelled.join(' ').replace(/[äöü]/gi, letter => umlauts[letter.toLowerCase()]!))
}

/** Returns other spellings of words in a text: "mueller" for "Müller", and "wifi" for "Wi-Fi". */
export const otherSpellings = (text: string): string[] => [...spelledOutUmlauts(text), ...joinCompounds(text)]

/**
 * Further words for "room" in the languages of the app. Unlike "room" and "Zimmer", they need a number with three
 * digits, since "camera 3" can be something else.
 */
const roomWords =
  `rm zi kamer chambre ch habitaci[oó]n hab camer[aă] quarto pok[oó]j izba soba szoba rum rom værelse tuba kambarys
  oda δωμάτιο стая номер комната кімната ოთახი ნომერი [客房间間]+`.replace(/\s+/g, '|')
const roomPattern = new RegExp(
  String.raw`(?<!\p{L})(?:(?:room|zimmer)\s*(?=\p{N})|(?:${roomWords})\.?\s*(?=\p{N}{3}))|(?<=\p{N}{3})[号號客房间間室]+`,
  'giu',
)

/** Removes "Room" from "Room 214", since the location is named "214". */
export const removeRoomWord = (text: string): string => text.replace(roomPattern, '')
