import { beginning, foldWords, otherSpellings, withoutRoom } from '@api/texts/words.ts'

/** The folded words apart by single blanks, with one at each end. */
export const foldText = (text: string) => ` ${foldWords(text).join(' ')} `

/** The same with the other ways to write them. */
export const foldSpellings = (text: string) => foldText([text, ...otherSpellings(text)].join(' '))

/** Something that can be found by its title, and by more that is known of it. Both are folded. */
export interface Findable {
  title: string
  more: string
}

/** How well one word fits: the whole word, a word's beginning, within a word, elsewhere; 0 when it is nowhere. */
function rate(word: string, { title, more }: Findable): number {
  const at = title.indexOf(word)
  if (at < 0) return more.includes(beginning(word)) ? 1 : 0
  if (title.includes(` ${word} `)) return 12
  return title[at - 1] === ' ' || title.includes(` ${word}`) ? 10 : 2
}

/**
 * What every word of the text fits, the best first, equals in their own order. It looks at each entry: for some
 * thousand that takes less time than to draw the first of them.
 */
export function findWords<T extends Findable>(entries: T[], text: string): T[] {
  const words = foldWords(text)
  if (!words.length) return entries
  const whole = ` ${words.join(' ')} `
  const hits: { entry: T; score: number }[] = []
  for (const entry of entries) {
    // "310" is the room of this number, and not "Old 310".
    let score = entry.title === whole ? 1 : 0
    for (const word of words) {
      const points = rate(word, entry)
      score = points && score + points
      if (!points) break
    }
    if (score) hits.push({ entry, score })
  }
  const number = withoutRoom(text)
  if (!hits.length && number !== text) return findWords(entries, number)
  return hits.sort((a, b) => b.score - a.score).map(({ entry }) => entry)
}
