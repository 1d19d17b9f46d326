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

const inBoth = (one: string[], other: string[]) =>
  (diffArrays(one, other, most) ?? []).flatMap(({ value, added, removed }) => (added || removed ? [] : value))
const isSame = (one: string[], other: string[]) => one.join() === other.join()
const without = (pieces: string[], others: string[]) => pieces.filter(piece => !others.includes(piece))

/**
 * Joins what two have made of the same text, piece by piece; what both add at the same place stays. Where both have changed
 * the same piece, it stands in `mine` as she has it, in `theirs` as they have it, and in `both` twice. `rivals` are these
 * pieces alone: where there are none, all three are the same. Without the `former` text whatever differs is one.
 */
export function joinBlocks(former: string[] | undefined, hers: string[], theirs: string[]) {
  const joined = { mine: [] as string[], theirs: [] as string[], both: [] as string[] }
  const rivals = { mine: [] as string[], theirs: [] as string[] }
  function add(mine: string[], other = mine) {
    joined.mine.push(...mine)
    joined.theirs.push(...other)
    joined.both.push(...mine, ...without(other, mine))
    if (isSame(mine, other)) return
    rivals.mine.push(...mine)
    rivals.theirs.push(...other)
  }

  const common = former ?? inBoth(hers, theirs)
  const [own, others] = [changesOf(common, hers), changesOf(common, theirs)]
  if (!own || !others) add(hers, theirs)
  else {
    for (let at = 0; at <= common.length; at++) {
      const [mine, other] = [own.added[at]!, others.added[at]!]
      if (former) add([...other, ...without(mine, other)])
      else add(mine, other)
      if (at === common.length) break
      const [before, now, then] = [[common[at]!], own.pieces[at]!, others.pieces[at]!]
      if (isSame(before, now)) add(then)
      else if (isSame(before, then)) add(now)
      else add(now, then)
    }
  }
  return { ...joined, rivals }
}
