import { appHistory } from '@/core/pages/appHistory.ts'
import { computed, ref, shallowReactive, type Ref } from 'vue'

/** The items of a list that somebody has ticked, to do something with all of them. */
export function useSelection<Item>(items: Readonly<Ref<Item[]>>, key: (item: Item) => string) {
  const isOn = ref(false)
  const ticked = shallowReactive(new Map<string, Item>())

  const begin = (on: boolean) => () => {
    isOn.value = on
    ticked.clear()
  }
  const end = begin(false)

  appHistory.takesBackWhile(() => isOn.value, end)

  return {
    isOn,
    start: begin(true),
    end,
    /** Those of them that are still in the list. */
    chosen: computed(() => items.value.filter(item => ticked.has(key(item)))),
    has: (item: Item) => ticked.has(key(item)),
    /** What she has tapped for it: one item may stand in several places. */
    tappedFor: (item: Item) => ticked.get(key(item)),
    toggle(item: Item) {
      if (!ticked.delete(key(item))) ticked.set(key(item), item)
    },
    selectAll() {
      ticked.clear()
      for (const item of items.value) ticked.set(key(item), item)
    },
  }
}

export type Selection<Item> = ReturnType<typeof useSelection<Item>>
