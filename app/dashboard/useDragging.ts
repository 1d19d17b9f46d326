import { moved, type Place } from '@api/dashboard/places.ts'
import Sortable from 'sortablejs'
import { onBeforeUnmount, onMounted, watch, type Ref } from 'vue'
import type { Board } from './useBoard.ts'

/**
 * Lets modules be drawn by their headings within a column and to the others, where these stand side by side. Where one
 * may not stand, no place opens.
 */
export function useDragging(column: Readonly<Ref<HTMLElement | null>>, at: number, board: Board) {
  const { columns, isSideBySide } = board
  let sortable: Sortable | undefined
  let follower: Node | null = null

  const numberOf = (element: Element) => Number((element as HTMLElement).dataset.module)
  const columnOf = (element: Element) => Number((element as HTMLElement).dataset.column)

  function placeBeside(dragged: Element, { to, related, willInsertAfter }: Sortable.MoveEvent): Place {
    const others = [...to.children].filter(one => one !== dragged && one.matches('[data-module]'))
    const beside = others.indexOf(related)
    return { column: columnOf(to), position: beside < 0 ? others.length : beside + Number(willInsertAfter ?? false) }
  }

  // One after the other, they are moved by their menus.
  watch(isSideBySide, on => sortable?.option('disabled', !on))

  onMounted(() => {
    sortable = new Sortable(column.value!, {
      disabled: !isSideBySide.value,
      group: 'board',
      draggable: '[data-module]',
      handle: '.handle',
      filter: 'button',
      preventOnFilter: false,
      animation: 150,
      // The browser's own way differs from one to the next, and knows no fingers.
      forceFallback: true,
      fallbackOnBody: true,
      fallbackTolerance: 4,
      // A thumb that goes on at once scrolls the page.
      delay: 200,
      delayOnTouchOnly: true,
      touchStartThreshold: 4,
      scrollSensitivity: 90,
      ghostClass: 'landing',
      onStart({ item }) {
        follower = item.nextSibling
        board.hold()
      },
      onMove: event => Boolean(moved(columns.value, numberOf(event.dragged), placeBeside(event.dragged, event))),
      onEnd({ item, to, newDraggableIndex = 0, oldDraggableIndex = 0 }) {
        const place = { column: columnOf(to), position: newDraggableIndex }
        // The order of the data decides, so the module goes back until that has changed.
        column.value!.insertBefore(item, follower)
        board.release()
        if (place.column !== at || newDraggableIndex !== oldDraggableIndex) board.move(numberOf(item), place)
      },
    })
  })
  onBeforeUnmount(() => sortable?.destroy())
}
