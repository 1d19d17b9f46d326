import type { TagCloud } from '../../api/account/settings.ts'

/** Counts the tags in comma-separated lists. "FIRE" and "fire" count as one, in the most frequent spelling. */
export function tagCloud(lists: string[]): TagCloud {
  const counts = new Map<string, number>()
  for (const tag of lists.flatMap(list => list.split(','))) {
    const spelling = tag.trim()
    if (spelling) counts.set(spelling, (counts.get(spelling) ?? 0) + 1)
  }
  const spellingsByUse = [...counts].sort(([, countA], [, countB]) => countB - countA)
  const groups = Map.groupBy(spellingsByUse, ([spelling]) => spelling.toLowerCase())
  const totals = [...groups.values()].map(spellings => {
    const [mostFrequent] = spellings[0]!
    const total = spellings.reduce((sum, [, count]) => sum + count, 0)
    return [mostFrequent, total] as const
  })
  return { success: true, tagCloud: Object.fromEntries(totals) }
}
