import { diffArrays } from 'diff'

const tokenPattern = /<[^>]*>|&#?\w+;|[\p{L}\p{N}\p{M}]+|\s+|[^\p{L}\p{N}\p{M}\s]/gu
const isTag = (piece: string) => /^<[^>]+>$/.test(piece)

function mark(side: { value: string[]; isOwn: boolean }[]): string {
  const markup = side.flatMap(({ value, isOwn }) =>
    value.map(piece => (isOwn && !isTag(piece) ? `<mark>${piece}</mark>` : piece)),
  )
  return markup.join('').replaceAll('</mark><mark>', '')
}

/** Marks the differences between two HTML texts, in both of them. */
export function markDifferences(one: string, other: string): [string, string] {
  const [left, right] = [one, other].map(text => text.match(tokenPattern) ?? [])
  const changes = diffArrays(left!, right!, { maxEditLength: 2000 })
  if (!changes) return [one, other]
  return [
    mark(changes.flatMap(({ value, added, removed }) => (added ? [] : { value, isOwn: removed }))),
    mark(changes.flatMap(({ value, added, removed }) => (removed ? [] : { value, isOwn: added }))),
  ]
}
