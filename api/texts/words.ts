/** Letters that don't come apart into a plain one and its accent. */
const ligatures: Record<string, string> = { ß: 'ss', æ: 'ae', œ: 'oe', ø: 'o', ł: 'l', đ: 'd', ð: 'd', þ: 'th', ı: 'i' }
const spelledOut: Record<string, string> = { ä: 'ae', ö: 'oe', ü: 'ue' }

const isPlain = (text: string) => /^[\0-\x7f]*$/.test(text)

/** The keyboards of Arabic, Persian and Thai phones have digits of their own. */
export const plainDigits = (text: string): string =>
  text.replace(/[٠-٩۰-۹๐-๙]/g, digit => String(digit.charCodeAt(0) % 16))

/** The words of a text in small letters without accents. Nothing but letters and digits is left. */
export function foldWords(text: string): string[] {
  const small = text.toLowerCase()
  if (isPlain(small)) return small.replace(/['`]/g, '').match(/[a-z0-9]+/g) ?? []
  const plain = plainDigits(small)
    .normalize('NFD')
    .replace(/[\p{M}'’`]/gu, '')
    .replace(/[ßæœøłđðþı]/g, letter => ligatures[letter]!)
  return plain.match(/[\p{L}\p{N}]+/gu) ?? []
}

/** Chinese, Japanese, Thai, Lao, Khmer and Burmese have no blanks between their words. */
export const withoutBlanks = /[\p{scx=Han}\p{scx=Hira}\p{scx=Kana}\p{scx=Thai}\p{scx=Laoo}\p{scx=Khmr}\p{scx=Mymr}]+/gu

/** By what a word's beginning is found in folded words that each stand after a blank. */
export const beginning = (word: string): string => (word.search(withoutBlanks) < 0 ? ` ${word}` : word)

/** By what titles are sorted: chapter 2 stands before chapter 10. */
export const sortedBy = (title: string): string =>
  foldWords(title)
    .join(' ')
    .replace(/\d+/g, digits => digits.padStart(8, '0'))

/** With a capital letter at its beginning. Georgian has some, but only for whole lines, and few fonts know them. */
export const ucfirst = (text: string | number, language = 'en'): string =>
  String(text).replace(/^[^\p{Script=Georgian}]/u, letter => letter.toLocaleUpperCase(language))

/** "Key-card" is also written as "keycard". */
export function inOneWord(text: string): string[] {
  const compounds = text.split(' ').filter(piece => /\p{L}-\p{L}/u.test(piece))
  return foldWords(compounds.join(' ').replaceAll('-', ''))
}

function withoutUmlauts(text: string): string[] {
  if (isPlain(text)) return []
  const words = text.normalize('NFC').match(/[\p{L}\p{N}]+/gu) ?? []
  const spelled = words.filter(word => /[äöü]/i.test(word))
  return foldWords(spelled.join(' ').replace(/[äöü]/gi, letter => spelledOut[letter.toLowerCase()]!))
}

/** "Müller" is also written as "Mueller", and "Wi-Fi" as "wifi". */
export const otherSpellings = (text: string): string[] => [...withoutUmlauts(text), ...inOneWord(text)]

/** "Room", as people write it in the languages of the app. Before a short number it may be something else: "camera 3". */
const rooms =
  `rm zi kamer chambre ch habitaci[oó]n hab camer[aă] quarto pok[oó]j izba soba szoba rum rom værelse tuba kambarys
  oda δωμάτιο стая номер комната кімната ოთახი ნომერი [客房间間]+`.replace(/\s+/g, '|')
const room = new RegExp(
  String.raw`(?<!\p{L})(?:(?:room|zimmer)\s*(?=\p{N})|(?:${rooms})\.?\s*(?=\p{N}{3}))|(?<=\p{N}{3})[号號客房间間室]+`,
  'giu',
)

/** People say "Room 214", and what lies there says "214". */
export const withoutRoom = (text: string): string => text.replace(room, '')
