import { itemKey, type TagInputItem } from '@/core/people/recipients.ts'

export const isChosen = (items: TagInputItem[], item: TagInputItem) => items.some(one => itemKey(one) === itemKey(item))

/**
 * With one more; where only so many may be chosen, the oldest make way. Of a tree one node is kept, which words may stand
 * beside: the next one takes its place.
 */
export function choose(items: TagInputItem[], item: TagInputItem, max = 0): TagInputItem[] {
  if (isChosen(items, item)) return items
  const former = item.type === 'category' ? items.findIndex(({ type }) => type === 'category') : -1
  if (former >= 0) return items.with(former, item)
  return max > 0 ? [...items, item].slice(-max) : [...items, item]
}

export const chooseAll = (items: TagInputItem[], more: TagInputItem[], max?: number) =>
  more.reduce((chosen, item) => choose(chosen, item, max), items)

export const leaveOut = (items: TagInputItem[], item: TagInputItem) =>
  items.filter(one => itemKey(one) !== itemKey(item))

export const toggle = (items: TagInputItem[], item: TagInputItem, max?: number) =>
  isChosen(items, item) ? leaveOut(items, item) : choose(items, item, max)
