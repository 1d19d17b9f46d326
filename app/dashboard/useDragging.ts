import { withMovedModule, type ModulePosition } from '@api/dashboard/modulePositions.ts'
import Sortable from 'sortablejs'
import { onBeforeUnmount, onMounted, watch, type Ref } from 'vue'
import type { Board } from './useBoard.ts'

/**
 * Lets users drag modules by their headings, within a column and between columns that are side by side. They can be
 * dropped only where they are allowed.
 */
export function useDragging(column: Readonly<Ref<HTMLElement | null>>, at: number, board: Board) {
  const { columns, isSideBySide } = board
  let sortable: Sortable | undefined
  let nextSibling: Node | null = null

  const moduleIdOf = (element: Element) => Number((element as HTMLElement).dataset.module)
  const columnIndexOf = (element: Element) => Number((element as HTMLElement).dataset.column)

  function dropPosition(dragged: Element, { to, related, willInsertAfter }: Sortable.MoveEvent): ModulePosition {
    const otherModules = [...to.children].filter(one => one !== dragged && one.matches('[data-module]'))
    const beside = otherModules.indexOf(related)
    return {
      column: columnIndexOf(to),
      position: beside < 0 ? otherModules.length : beside + Number(willInsertAfter ?? false),
    }
  }

  // Disable dragging while the columns are below each other: modules are then moved with their menus.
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
      // Don't use native drag and drop: it differs between browsers, and doesn't work with touch.
      forceFallback: true,
      fallbackOnBody: true,
      fallbackTolerance: 4,
      // A touch that moves immediately scrolls the page. A touch that rests for 200 ms starts dragging.
      delay: 200,
      delayOnTouchOnly: true,
      touchStartThreshold: 4,
      scrollSensitivity: 90,
      ghostClass: 'landing',
      onStart({ item }) {
        nextSibling = item.nextSibling
        board.startDrag()
      },
      onMove: event =>
        Boolean(withMovedModule(columns.value, moduleIdOf(event.dragged), dropPosition(event.dragged, event))),
      onEnd({ item, to, newDraggableIndex = 0, oldDraggableIndex = 0 }) {
        const place = { column: columnIndexOf(to), position: newDraggableIndex }
        // Put the element back where it was, and move the module in the data instead: Vue then renders the new order.
        column.value!.insertBefore(item, nextSibling)
        board.endDrag()
        if (place.column !== at || newDraggableIndex !== oldDraggableIndex) board.move(moduleIdOf(item), place)
      },
    })
  })
  onBeforeUnmount(() => sortable?.destroy())
}
