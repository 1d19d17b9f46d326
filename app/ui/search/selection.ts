import { itemKey, type TagInputItem } from '@/core/people/recipients.ts'

export const isSelected = (items: TagInputItem[], item: TagInputItem) =>
  items.some(selectedItem => itemKey(selectedItem) === itemKey(item))

/**
 * Adds an item. If there are more than `max` items, the oldest ones are removed. Only one node of a tree can be
 * selected, along with free text: a new node replaces the previous one.
 */
export function addItem(items: TagInputItem[], item: TagInputItem, max = 0): TagInputItem[] {
  if (isSelected(items, item)) return items
  if (item.type === 'category') {
    const nodeIndex = items.findIndex(({ type }) => type === 'category')
    if (nodeIndex >= 0) return items.with(nodeIndex, item)
  }
  const newItems = [...items, item]
  return max > 0 ? newItems.slice(-max) : newItems
}

export function addItems(items: TagInputItem[], addedItems: TagInputItem[], max?: number): TagInputItem[] {
  let newItems = items
  for (const item of addedItems) newItems = addItem(newItems, item, max)
  return newItems
}

export const removeItem = (items: TagInputItem[], item: TagInputItem) =>
  items.filter(selectedItem => itemKey(selectedItem) !== itemKey(item))

export const toggleItem = (items: TagInputItem[], item: TagInputItem, max?: number) =>
  isSelected(items, item) ? removeItem(items, item) : addItem(items, item, max)
