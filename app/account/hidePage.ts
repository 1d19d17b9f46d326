import { coverPage } from '@/ui/dialogs/coveredPage.ts'

/** Hides all that the page shows now, and lets nobody reach it; what opens later is seen. */
export function hidePage(): () => void {
  const focused = document.activeElement
  const page = document.getElementById('app')
  const covered = [...document.body.children].filter(element => element instanceof HTMLElement)
  const cover = (isCovered: boolean) => {
    for (const element of covered) {
      // Dialogs that lie over the page as well come and go by themselves.
      if (element !== page) element.inert = isCovered
      element.style.visibility = isCovered ? 'hidden' : ''
    }
  }
  const uncoverPage = coverPage()
  cover(true)
  return () => {
    cover(false)
    uncoverPage()
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true })
  }
}
