import { afterPaint } from '@/core/afterPaint.ts'
import Sortable from 'sortablejs'
import { onBeforeUnmount, onMounted, type Ref } from 'vue'

/** Lets the user drag the items of a list to another place by their handles. */
export function useSorting(
  list: Readonly<Ref<HTMLElement | null>>,
  handle: string,
  move: (from: number, to: number) => void,
) {
  let sortable: Sortable | undefined
  let nextSibling: Node | null = null

  onMounted(async () => {
    await afterPaint()
    if (!list.value) return
    sortable = new Sortable(list.value, {
      handle,
      animation: 150,
      // Don't use native drag and drop: it differs between browsers, and doesn't support touch.
      forceFallback: true,
      fallbackTolerance: 4,
      scrollSensitivity: 90,
      ghostClass: 'dragged',
      onStart: ({ item }) => void (nextSibling = item.nextSibling),
      onEnd({ item, oldIndex = 0, newIndex = 0 }) {
        // Put the element back where it was, and move the item in the data instead: Vue then renders the new order.
        list.value!.insertBefore(item, nextSibling)
        if (oldIndex !== newIndex) move(oldIndex, newIndex)
      },
    })
  })
  onBeforeUnmount(() => sortable?.destroy())
}
