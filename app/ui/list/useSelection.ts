import { appHistory } from '@/core/pages/appHistory.ts'
import { computed, ref, shallowReactive, type Ref } from 'vue'

/** Manages the items of a list that the user selects for a common action. */
export function useSelection<Item>(items: Readonly<Ref<Item[]>>, key: (item: Item) => string) {
  const isOn = ref(false)
  const selectedItems = shallowReactive(new Map<string, Item>())

  function start() {
    isOn.value = true
    selectedItems.clear()
  }
  function end() {
    isOn.value = false
    selectedItems.clear()
  }
  appHistory.onBackWhile(() => isOn.value, end)

  return {
    /** Whether the user is selecting items. */
    isOn,
    start,
    end,
    /** The selected items that are still in the list. */
    chosen: computed(() => items.value.filter(item => selectedItems.has(key(item)))),
    has: (item: Item) => selectedItems.has(key(item)),
    /** Returns the instance of an item that the user has tapped, since the same item may occur several times. */
    tappedItem: (item: Item) => selectedItems.get(key(item)),
    toggle(item: Item) {
      const wasSelected = selectedItems.delete(key(item))
      if (!wasSelected) selectedItems.set(key(item), item)
    },
    selectAll() {
      selectedItems.clear()
      for (const item of items.value) selectedItems.set(key(item), item)
    },
  }
}

export type Selection<Item> = ReturnType<typeof useSelection<Item>>
