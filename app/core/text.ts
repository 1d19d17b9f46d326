import type { Id } from '@api/common.ts'

export { hasValue } from '@api/common.ts'
export { ucfirst } from '@api/texts/words.ts'

/** Makes the first letter lower-case, for a label that is used within a sentence. */
export const lcfirst = (text: string) => text.charAt(0).toLowerCase() + text.slice(1)

const lineBreak = /<(?=\/?(?:p|div|br|li|h\d|t[dhr]|blockquote|pre)\b)/gi

/** Converts HTML to text in a single line. */
export function plainText(markup: string): string {
  const { textContent } = new DOMParser().parseFromString(markup.replace(lineBreak, ' <'), 'text/html').body
  return (textContent ?? '').replace(/\s+/g, ' ').trim()
}

/** Returns the numbers from `first` to `last`, both included. */
export function range(first: number, last: number, step = 1): number[] {
  return Array.from({ length: Math.max(0, Math.floor((last - first) / step) + 1) }, (_, i) => first + i * step)
}

/** Compares IDs, which can be numbers or strings. A missing ID equals nothing, not even another missing one. */
export function sameId(a: Id | null | undefined, b: Id | null | undefined): boolean {
  return a != null && a !== '' && b != null && String(a) === String(b)
}

/** Like `includes()`, but IDs can be numbers or strings. */
export const includesId = (IDs: Id[], ID: Id | null | undefined): boolean =>
  IDs.some(candidate => sameId(candidate, ID))

export function base64ToBlob(base64: string, type = ''): Blob {
  return new Blob([Uint8Array.from(atob(base64), character => character.charCodeAt(0))], { type })
}

/** Removes the zero that is only dialled within the country, as in "+49 (0) 89 1234". */
export const withoutTrunkZero = (phoneNumber: string) => phoneNumber.replace(/((\+|00)[\d\s./-]+)\(0\)/, '$1')
