import { ucfirst } from '@api/texts/words.ts'

/** Returns the first letters of the first and the last name. */
export function initialsOf(name = ''): string {
  const words = name.match(/[\p{L}\p{N}]\S*/gu) ?? []
  const [firstName = ''] = words
  const lastName = words.length > 1 ? words.at(-1)! : ''
  // Spread the names, since some letters consist of two characters.
  const letters = [[...firstName][0] ?? '', [...lastName][0] ?? '']
  return letters.map(letter => ucfirst(letter)).join('')
}
