import { nextTick, watch } from 'vue'

let coverCount = 0

/** Makes the page inert while anything covers it, so that neither the tab key nor a screen reader can reach it. */
function changeCoverCount(step: 1 | -1) {
  coverCount += step
  const page = document.getElementById('app')
  if (page) page.inert = coverCount > 0
}

export function makePageInert(): () => void {
  changeCoverCount(1)
  return () => changeCoverCount(-1)
}

/**
 * Makes the page inert while this component covers it. That starts a tick later and ends at once: a dialog first stores
 * which element has the focus, and can only return the focus to a page that isn't inert.
 */
export function useInertPage(isOpen = () => true) {
  watch(
    isOpen,
    (isNowOpen, _wasOpen, onCleanup) => {
      if (!isNowOpen) return
      let isClosed = false
      let uncoverPage: (() => void) | undefined
      void nextTick(() => {
        if (!isClosed) uncoverPage = makePageInert()
      })
      onCleanup(() => {
        isClosed = true
        uncoverPage?.()
      })
    },
    { immediate: true },
  )
}
