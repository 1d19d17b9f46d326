import type { Id } from '@api/common.ts'

export { hasValue } from '@api/common.ts'

export function ucfirst(value: string | number): string {
  const text = String(value)
  return text.charAt(0).toUpperCase() + text.slice(1)
}

export function lcfirst(value: string | number): string {
  const text = String(value)
  return text.charAt(0).toLowerCase() + text.slice(1)
}

/** A leading zero for one digit. */
export function LZ(value: number): string {
  return (value >= 0 && value <= 9 ? '0' : '') + value
}

const entities: Record<string, string> = { '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&apos;' }

/** Leaves "&" alone, so that a text with entities keeps them. */
export function escapehtml(text: string): string {
  return text.replace(/[<>"']/g, character => entities[character]!)
}

/** What markup says, without the markup. */
export function plainText(markup: string): string {
  return new DOMParser().parseFromString(markup, 'text/html').body.textContent ?? ''
}

/** From the first to the last, both included. */
export function range(first: number, last: number, step = 1): number[] {
  return Array.from({ length: Math.max(0, Math.floor((last - first) / step) + 1) }, (_, i) => first + i * step)
}

/** Ids travel as numbers and as texts. What is missing equals nothing, not even something else that is missing. */
export function sameId(a: Id | null | undefined, b: Id | null | undefined): boolean {
  return a != null && a !== '' && b != null && String(a) === String(b)
}

type UrlParam = string | true

/**
 * The query of an address (by default the page's), in lower case and not decoded; true stands for a name without "=".
 * Names that come several times, or with brackets, give lists.
 */
export function getAllUrlParams(url?: string): Record<string, UrlParam | UrlParam[]> {
  const params = new Map<string, UrlParam | UrlParam[]>()
  const query = (url === undefined ? location.search.slice(1) : url.split('?')[1])?.split('#')[0] ?? ''
  for (const piece of query.toLowerCase().split('&').filter(Boolean)) {
    const [name = '', value = true] = piece.split('=')
    const [brackets, index] = /\[(\d*)\]$/.exec(name) ?? []
    const key = brackets ? name.slice(0, -brackets.length) : name
    const known = params.get(key)
    if (known === undefined && !brackets) {
      params.set(key, value)
      continue
    }
    const list = Array.isArray(known) ? known : known === undefined ? [] : [known]
    list[index ? Number(index) : list.length] = value
    params.set(key, list)
  }
  return Object.fromEntries(params)
}

export function base64ToBlob(base64: string, type = ''): Blob {
  return new Blob([Uint8Array.from(atob(base64), character => character.charCodeAt(0))], { type })
}
