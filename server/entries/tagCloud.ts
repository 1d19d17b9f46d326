import type { TagCloud } from '../../api/account/settings.ts'

/** How often each tag stands in these lists, which have commas between them. "FIRE" and "fire" are one, as most write it. */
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
