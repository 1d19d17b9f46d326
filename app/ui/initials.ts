import { ucfirst } from '@api/texts/words.ts'

/** Returns the first letters of the first and the last name. */
export function initialsOf(name = ''): string {
  const words = name.match(/[\p{L}\p{N}]\S*/gu) ?? []
  return [words[0], words.length > 1 ? words.at(-1) : ''].map(word => ucfirst([...(word ?? '')][0] ?? '')).join('')
}
