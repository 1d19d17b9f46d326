import { diffArrays, type ArrayChange } from 'diff'

const tokenPattern = /<[^>]*>|&#?\w+;|[\p{L}\p{N}\p{M}]+|\s+|[^\p{L}\p{N}\p{M}\s]/gu
const isTag = (piece: string) => /^<[^>]+>$/.test(piece)

/** Marks the differences between two HTML texts, in both of them. */
export function markDifferences(left: string, right: string): [string, string] {
  const leftPieces: string[] = left.match(tokenPattern) ?? []
  const rightPieces: string[] = right.match(tokenPattern) ?? []
  const changes = diffArrays(leftPieces, rightPieces, { maxEditLength: 2000 })
  // The texts have so little in common that marks would not help.
  if (!changes) return [left, right]

  const changesInLeft = changes.filter(({ added }) => !added)
  const changesInRight = changes.filter(({ removed }) => !removed)
  return [joinAndMark(changesInLeft), joinAndMark(changesInRight)]
}

/** Joins the pieces of a text again. Marks those that the other text lacks. */
function joinAndMark(changes: ArrayChange<string>[]): string {
  const markup = changes.flatMap(({ value: pieces, added, removed }) => {
    const isOnlyHere = added || removed
    return isOnlyHere ? pieces.map(markPiece) : pieces
  })
  return markup.join('').replaceAll('</mark><mark>', '')
}

const markPiece = (piece: string) => (isTag(piece) ? piece : `<mark>${piece}</mark>`)
