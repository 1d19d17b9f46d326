import type { TagCloud } from '../../api/account/settings.ts'

/** Counts the tags in comma-separated lists. "FIRE" and "fire" count as one, in the most frequent spelling. */
export function tagCloud(lists: string[]): TagCloud {
  const tags = lists.flatMap(list => list.split(',')).map(tag => tag.trim())
  const spellings = Map.groupBy(tags.filter(Boolean), tag => tag)
  const byUse = [...spellings].map(([tag, { length }]) => ({ tag, count: length })).sort((a, b) => b.count - a.count)
  const same = Map.groupBy(byUse, ({ tag }) => tag.toLowerCase())
  return {
    success: true,
    tagCloud: Object.fromEntries(
      [...same.values()].map(all => [all[0]!.tag, all.reduce((sum, { count }) => sum + count, 0)]),
    ),
  }
}
