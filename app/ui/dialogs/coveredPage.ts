import { nextTick, watch } from 'vue'

let covers = 0

/** Neither Tab nor a reader gets to the page, until all that lies over it is gone. */
function cover(step: 1 | -1) {
  covers += step
  const page = document.getElementById('app')
  if (page) page.inert = covers > 0
}

export function coverPage(): () => void {
  cover(1)
  return () => cover(-1)
}

/**
 * For as long as what this component lays over the page is open. A dialog first notes what had the focus, and can only give
 * it back to a page that is free again.
 */
export function useCoveredPage(isOpen = () => true) {
  watch(
    isOpen,
    (is, _before, ended) => {
      if (!is) return
      let uncover: (() => void) | undefined = () => undefined
      void nextTick(() => uncover && (uncover = coverPage()))
      ended(() => {
        uncover?.()
        uncover = undefined
      })
    },
    { immediate: true },
  )
}
