import { makePageInert } from '@/ui/dialogs/inertPage.ts'

/** Hides the current page and makes it inert; dialogs opened later stay visible. Returns a function that undoes it. */
export function hidePage(): () => void {
  const focused = document.activeElement
  const page = document.getElementById('app')
  const hiddenElements = [...document.body.children].filter(element => element instanceof HTMLElement)
  const setHidden = (isHidden: boolean) => {
    for (const element of hiddenElements) {
      // `makePageInert()` handles `#app`, because open dialogs make it inert, too.
      if (element !== page) element.inert = isHidden
      element.style.visibility = isHidden ? 'hidden' : ''
    }
  }
  const uncoverPage = makePageInert()
  setHidden(true)
  return () => {
    setHidden(false)
    uncoverPage()
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true })
  }
}
