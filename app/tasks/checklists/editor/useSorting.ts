import { afterPaint } from '@/core/afterPaint.ts'
import Sortable from 'sortablejs'
import { onBeforeUnmount, onMounted, type Ref } from 'vue'

/** Lets the items of a list be drawn to another place by their handles. */
export function useSorting(
  list: Readonly<Ref<HTMLElement | null>>,
  handle: string,
  move: (from: number, to: number) => void,
) {
  let sortable: Sortable | undefined
  let follower: Node | null = null

  onMounted(async () => {
    await afterPaint()
    if (!list.value) return
    sortable = new Sortable(list.value, {
      handle,
      animation: 150,
      // The browser's own way differs from one to the next, and knows no fingers.
      forceFallback: true,
      fallbackTolerance: 4,
      scrollSensitivity: 90,
      ghostClass: 'drawn',
      onStart: ({ item }) => void (follower = item.nextSibling),
      onEnd({ item, oldIndex = 0, newIndex = 0 }) {
        // The order of the data decides, so the item goes back until that has changed.
        list.value!.insertBefore(item, follower)
        if (oldIndex !== newIndex) move(oldIndex, newIndex)
      },
    })
  })
  onBeforeUnmount(() => sortable?.destroy())
}
