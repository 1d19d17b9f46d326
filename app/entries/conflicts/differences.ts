import { diffArrays } from 'diff'

const pieces = /<[^>]*>|&#?\w+;|[\p{L}\p{N}\p{M}]+|\s+|[^\p{L}\p{N}\p{M}\s]/gu
const isTag = (piece: string) => /^<[^>]+>$/.test(piece)

function mark(side: { value: string[]; isOwn: boolean }[]): string {
  const markup = side.flatMap(({ value, isOwn }) =>
    value.map(piece => (isOwn && !isTag(piece) ? `<mark>${piece}</mark>` : piece)),
  )
  return markup.join('').replaceAll('</mark><mark>', '')
}

/** Two texts in markup, each with marks where it says something else than the other. */
export function markDifferences(one: string, other: string): [string, string] {
  const [left, right] = [one, other].map(text => text.match(pieces) ?? [])
  const changes = diffArrays(left!, right!, { maxEditLength: 2000 })
  if (!changes) return [one, other]
  return [
    mark(changes.flatMap(({ value, added, removed }) => (added ? [] : { value, isOwn: removed }))),
    mark(changes.flatMap(({ value, added, removed }) => (removed ? [] : { value, isOwn: added }))),
  ]
}
