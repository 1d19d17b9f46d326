import { withMovedModule, type ModulePosition } from '@api/dashboard/modulePositions.ts'
import Sortable from 'sortablejs'
import { onBeforeUnmount, onMounted, watch, type Ref } from 'vue'
import type { Board } from './useBoard.ts'

/**
 * Lets users drag modules by their headings, within a column and between columns that are side by side. They can be
 * dropped only where they are allowed.
 */
export function useDragging(column: Readonly<Ref<HTMLElement | null>>, columnIndex: number, board: Board) {
  const { columns, isSideBySide } = board
  let sortable: Sortable | undefined
  let nextSibling: Node | null = null

  const moduleIdOf = (element: Element) => Number((element as HTMLElement).dataset.module)
  const columnIndexOf = (element: Element) => Number((element as HTMLElement).dataset.column)

  /** Returns the position that the dragged module would get: before or after `related`, or at the end of a column. */
  function dropPosition({ dragged, to, related, willInsertAfter }: Sortable.MoveEvent): ModulePosition {
    const otherModules = [...to.children].filter(element => element !== dragged && element.matches('[data-module]'))
    const relatedPosition = otherModules.indexOf(related)
    if (relatedPosition < 0) return { column: columnIndexOf(to), position: otherModules.length }
    return { column: columnIndexOf(to), position: willInsertAfter ? relatedPosition + 1 : relatedPosition }
  }

  function startDrag({ item }: Sortable.SortableEvent) {
    nextSibling = item.nextSibling
    board.startDrag()
  }

  function canDrop(event: Sortable.MoveEvent): boolean {
    const newColumns = withMovedModule(columns.value, moduleIdOf(event.dragged), dropPosition(event))
    return newColumns !== undefined
  }

  /** Puts the element back where it was, and moves the module in the data instead: Vue then renders the new order. */
  function drop({ item, to, newDraggableIndex = 0, oldDraggableIndex = 0 }: Sortable.SortableEvent) {
    const target = { column: columnIndexOf(to), position: newDraggableIndex }
    column.value!.insertBefore(item, nextSibling)
    board.endDrag()
    const isMoved = target.column !== columnIndex || newDraggableIndex !== oldDraggableIndex
    if (isMoved) board.move(moduleIdOf(item), target)
  }

  // Disable dragging while the columns are below each other: modules are then moved with their menus.
  watch(isSideBySide, canDrag => sortable?.option('disabled', !canDrag))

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
      onStart: startDrag,
      onMove: canDrop,
      onEnd: drop,
    })
  })
  onBeforeUnmount(() => sortable?.destroy())
}
