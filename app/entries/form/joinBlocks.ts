import { diffArrays } from 'diff'

/** So many differences are looked for one by one: texts that have nothing in common would take for ever. */
const most = { maxEditLength: 1000 }

/** What became of each piece of a text, and what was added before it; the last of `added` stands at the end. */
function changesOf(former: string[], now: string[]) {
  const pieces = former.map(piece => [piece])
  const added: string[][] = [...former, ''].map(() => [])
  let at = 0
  let gone = 0
  let come: string[] = []
  function settle() {
    // What stands in the place of others has changed them; the rest is new.
    for (let index = 0; index < gone; index++) pieces[at + index] = come.slice(index, index + 1)
    at += gone
    added[at]!.push(...come.slice(gone))
    gone = 0
    come = []
  }
  const changes = diffArrays(former, now, most)
  if (!changes) return undefined
  for (const { value, ...change } of changes) {
    if (change.removed) gone += value.length
    else if (change.added) come = come.concat(value)
    else {
      settle()
      at += value.length
    }
  }
  settle()
  return { pieces, added }
}

const isSame = (one: string[], other: string[]) => one.join() === other.join()

/**
 * Joins what two have made of the same text, piece by piece. What both add at the same place stays; nothing where both have
 * changed the same piece.
 */
export function joinBlocks(former: string[], hers: string[], theirs: string[]): string[] | undefined {
  const [own, others] = [changesOf(former, hers), changesOf(former, theirs)]
  if (!own || !others) return undefined
  const joined: string[] = []
  for (let at = 0; at <= former.length; at++) {
    const [mine = [], added = []] = [own.added[at], others.added[at]]
    joined.push(...added, ...mine.filter(piece => !added.includes(piece)))
    if (at === former.length) break
    const [before, now, other] = [[former[at]!], own.pieces[at]!, others.pieces[at]!]
    if (isSame(now, other) || isSame(before, now)) joined.push(...other)
    else if (isSame(before, other)) joined.push(...now)
    else return undefined
  }
  return joined
}
