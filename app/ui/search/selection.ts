import { itemKey, type TagInputItem } from '@/core/people/recipients.ts'

export const isSelected = (items: TagInputItem[], item: TagInputItem) =>
  items.some(one => itemKey(one) === itemKey(item))

/**
 * Adds an item. If there are more than `max` items, the oldest ones are removed. Only one node of a tree can be
 * selected, along with free text: a new node replaces the previous one.
 */
export function addItem(items: TagInputItem[], item: TagInputItem, max = 0): TagInputItem[] {
  if (isSelected(items, item)) return items
  const previousNode = item.type === 'category' ? items.findIndex(({ type }) => type === 'category') : -1
  if (previousNode >= 0) return items.with(previousNode, item)
  return max > 0 ? [...items, item].slice(-max) : [...items, item]
}

export const addItems = (items: TagInputItem[], more: TagInputItem[], max?: number) =>
  more.reduce((chosen, item) => addItem(chosen, item, max), items)

export const removeItem = (items: TagInputItem[], item: TagInputItem) =>
  items.filter(one => itemKey(one) !== itemKey(item))

export const toggleItem = (items: TagInputItem[], item: TagInputItem, max?: number) =>
  isSelected(items, item) ? removeItem(items, item) : addItem(items, item, max)
