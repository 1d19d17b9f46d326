import { afterPaint } from '@/core/afterPaint.ts'
import Sortable from 'sortablejs'
import { onBeforeUnmount, onMounted, type Ref } from 'vue'

/** Lets the user drag the items of a list to another place by their handles. */
export function useSorting(
  list: Readonly<Ref<HTMLElement | null>>,
  handleSelector: string,
  moveItem: (from: number, to: number) => void,
) {
  let sortable: Sortable | undefined
  let originalNextSibling: Node | null = null

  function rememberPlace({ item }: Sortable.SortableEvent) {
    originalNextSibling = item.nextSibling
  }

  /** Puts the element back where it was, and moves the item in the data instead: Vue then renders the new order. */
  function moveInData({ item, oldIndex = 0, newIndex = 0 }: Sortable.SortableEvent) {
    list.value!.insertBefore(item, originalNextSibling)
    if (oldIndex !== newIndex) moveItem(oldIndex, newIndex)
  }

  onMounted(async () => {
    await afterPaint()
    if (!list.value) return
    sortable = new Sortable(list.value, {
      handle: handleSelector,
      animation: 150,
      // Don't use native drag and drop: it differs between browsers, and doesn't support touch.
      forceFallback: true,
      fallbackTolerance: 4,
      scrollSensitivity: 90,
      ghostClass: 'dragged',
      onStart: rememberPlace,
      onEnd: moveInData,
    })
  })
  onBeforeUnmount(() => sortable?.destroy())
}
