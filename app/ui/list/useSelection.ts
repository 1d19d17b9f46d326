import { appHistory } from '@/core/pages/appHistory.ts'
import { computed, ref, type Ref } from 'vue'

/** The items of a list that somebody has ticked, to do something with all of them. */
export function useSelection<Item>(items: Readonly<Ref<Item[]>>, key: (item: Item) => string) {
  const isOn = ref(false)
  const keys = ref(new Set<string>())

  const begin = (on: boolean) => () => {
    isOn.value = on
    keys.value = new Set()
  }
  const end = begin(false)

  appHistory.takesBackWhile(() => isOn.value, end)

  return {
    isOn,
    start: begin(true),
    end,
    /** Those of them that are still in the list. */
    chosen: computed(() => items.value.filter(item => keys.value.has(key(item)))),
    has: (item: Item) => keys.value.has(key(item)),
    toggle(item: Item) {
      if (!keys.value.delete(key(item))) keys.value.add(key(item))
    },
    selectAll: () => (keys.value = new Set(items.value.map(key))),
  }
}

export type Selection<Item> = ReturnType<typeof useSelection<Item>>
