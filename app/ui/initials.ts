import { ucfirst } from '@api/texts/words.ts'

/** The first letters of a first and a last name. */
export function initialsOf(name = ''): string {
  const words = name.match(/[\p{L}\p{N}]\S*/gu) ?? []
  return [words[0], words.length > 1 ? words.at(-1) : ''].map(word => ucfirst([...(word ?? '')][0] ?? '')).join('')
}
