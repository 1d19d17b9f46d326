import { diffArrays } from 'diff'

/** Limits the search for differences: it would take forever for texts that have nothing in common. */
const diffLimits = { maxEditLength: 1000 }

/**
 * Returns how each block of the base text was changed, and the blocks that were added before it. The last item of
 * `added` contains the blocks added at the end.
 */
function changesOf(base: string[], now: string[]) {
  const changedBlocks = base.map(piece => [piece])
  const added: string[][] = [...base, ''].map(() => [])
  let at = 0
  let removedCount = 0
  let addedBlocks: string[] = []
  function flush() {
    // A removed block and an added one count as one changed block. The remaining added blocks are new.
    for (let index = 0; index < removedCount; index++) changedBlocks[at + index] = addedBlocks.slice(index, index + 1)
    at += removedCount
    added[at]!.push(...addedBlocks.slice(removedCount))
    removedCount = 0
    addedBlocks = []
  }
  const changes = diffArrays(base, now, diffLimits)
  if (!changes) return undefined
  for (const { value, ...change } of changes) {
    if (change.removed) removedCount += value.length
    else if (change.added) addedBlocks = addedBlocks.concat(value)
    else {
      flush()
      at += value.length
    }
  }
  flush()
  return { changedBlocks, added }
}

const commonBlocks = (one: string[], other: string[]) =>
  (diffArrays(one, other, diffLimits) ?? []).flatMap(({ value, added, removed }) => (added || removed ? [] : value))
const isSame = (one: string[], other: string[]) => one.join() === other.join()
const without = (pieces: string[], others: string[]) => pieces.filter(piece => !others.includes(piece))

/**
 * Three-way merge of a text, block by block. If both users have added blocks at the same position, all are kept. If
 * both have changed the same block, that is a conflict: `mine` contains the user's version, `theirs` that of the other
 * user, and `both` contains the two. `conflicting` contains only the conflicting blocks. Without conflicts, all three
 * results are the same. Without the base text, every difference is a conflict.
 */
export function mergeBlocks(base: string[] | undefined, ours: string[], theirs: string[]) {
  const joined = { mine: [] as string[], theirs: [] as string[], both: [] as string[] }
  const conflicting = { mine: [] as string[], theirs: [] as string[] }
  function add(mine: string[], other = mine) {
    joined.mine.push(...mine)
    joined.theirs.push(...other)
    joined.both.push(...mine, ...without(other, mine))
    if (isSame(mine, other)) return
    conflicting.mine.push(...mine)
    conflicting.theirs.push(...other)
  }

  const common = base ?? commonBlocks(ours, theirs)
  const [own, others] = [changesOf(common, ours), changesOf(common, theirs)]
  if (!own || !others) add(ours, theirs)
  else {
    for (let at = 0; at <= common.length; at++) {
      const [mine, other] = [own.added[at]!, others.added[at]!]
      if (base) add([...other, ...without(mine, other)])
      else add(mine, other)
      if (at === common.length) break
      const [before, now, then] = [[common[at]!], own.changedBlocks[at]!, others.changedBlocks[at]!]
      if (isSame(before, now)) add(then)
      else if (isSame(before, then)) add(now)
      else add(now, then)
    }
  }
  return { ...joined, conflicting }
}
