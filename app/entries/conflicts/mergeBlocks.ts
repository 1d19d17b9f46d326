import { diffArrays } from 'diff'

/** Limits the search for differences: it would take forever for texts that have nothing in common. */
const diffLimits = { maxEditLength: 1000 }

/**
 * Returns how each block of the base text was changed, and the blocks that were added before it. The last item of
 * `added` contains the blocks added at the end.
 */
function changesOf(base: string[], now: string[]) {
  const changes = diffArrays(base, now, diffLimits)
  if (!changes) return undefined

  const changedBlocks = base.map(block => [block])
  const added: string[][] = [...base, ''].map(() => [])
  /** Position in `base`. */
  let position = 0
  /** The differences since the last block that both texts have. */
  let removedCount = 0
  let addedBlocks: string[] = []

  function recordDifferences() {
    // A removed block and an added one count as one changed block. The remaining added blocks are new.
    for (let index = 0; index < removedCount; index++) {
      changedBlocks[position + index] = addedBlocks.slice(index, index + 1)
    }
    position += removedCount
    added[position]!.push(...addedBlocks.slice(removedCount))
    removedCount = 0
    addedBlocks = []
  }

  for (const { value: blocks, ...change } of changes) {
    if (change.removed) {
      removedCount += blocks.length
    } else if (change.added) {
      addedBlocks = addedBlocks.concat(blocks)
    } else {
      recordDifferences()
      position += blocks.length
    }
  }
  recordDifferences()
  return { changedBlocks, added }
}

/** Returns the blocks that both texts have. */
function commonBlocks(ours: string[], theirs: string[]): string[] {
  const changes = diffArrays(ours, theirs, diffLimits) ?? []
  const unchanged = changes.filter(({ added, removed }) => !added && !removed)
  return unchanged.flatMap(({ value }) => value)
}

const isSame = (left: string[], right: string[]) => left.join() === right.join()
const without = (blocks: string[], excluded: string[]) => blocks.filter(block => !excluded.includes(block))

/**
 * Three-way merge of a text, block by block. If both users have added blocks at the same position, all are kept. If
 * both have changed the same block, that is a conflict: `mine` contains the user's version, `theirs` that of the other
 * user, and `both` contains the two. `conflicting` contains only the conflicting blocks. Without conflicts, all three
 * results are the same. Without the base text, every difference is a conflict.
 */
export function mergeBlocks(base: string[] | undefined, ours: string[], theirs: string[]) {
  const merged = { mine: [] as string[], theirs: [] as string[], both: [] as string[] }
  const conflicting = { mine: [] as string[], theirs: [] as string[] }

  const addMerged = (blocks: string[]) => addVersions(blocks, blocks)
  /** Adds both versions of a part of the text. If they differ, that is a conflict. */
  function addVersions(ourBlocks: string[], theirBlocks: string[]) {
    merged.mine.push(...ourBlocks)
    merged.theirs.push(...theirBlocks)
    merged.both.push(...ourBlocks, ...without(theirBlocks, ourBlocks))
    if (isSame(ourBlocks, theirBlocks)) return
    conflicting.mine.push(...ourBlocks)
    conflicting.theirs.push(...theirBlocks)
  }

  const commonBase = base ?? commonBlocks(ours, theirs)
  const ourChanges = changesOf(commonBase, ours)
  const theirChanges = changesOf(commonBase, theirs)
  if (!ourChanges || !theirChanges) {
    // The texts differ too much to compare them block by block.
    addVersions(ours, theirs)
    return { ...merged, conflicting }
  }

  for (let position = 0; position <= commonBase.length; position++) {
    const addedByUs = ourChanges.added[position]!
    const addedByThem = theirChanges.added[position]!
    if (base) addMerged([...addedByThem, ...without(addedByUs, addedByThem)])
    else addVersions(addedByUs, addedByThem)
    // Blocks can also be added after the last one of the base text.
    if (position === commonBase.length) break

    const baseBlock = [commonBase[position]!]
    const ourBlock = ourChanges.changedBlocks[position]!
    const theirBlock = theirChanges.changedBlocks[position]!
    if (isSame(baseBlock, ourBlock)) addMerged(theirBlock)
    else if (isSame(baseBlock, theirBlock)) addMerged(ourBlock)
    else addVersions(ourBlock, theirBlock)
  }
  return { ...merged, conflicting }
}
