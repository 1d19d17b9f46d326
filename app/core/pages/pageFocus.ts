import { watch, watchEffect } from 'vue'
import { afterPaint } from '../afterPaint.ts'
import { pageHeader } from './pageHeader.ts'
import { router } from './router.ts'

/**
 * The element that had the focus when a page was left, by the page's position in the browser's history. `at` is its
 * index among the elements of the same name.
 */
const lastFocus = new Map<number, { name: string; at: number }>()
const historyPosition = () => Number(window.history.state?.position)

/** How long to wait for a list to reappear after "back", in milliseconds. */
const maxListWaitMs = 5000

/**
 * Returns a name by which an element can be found again. For a row or room, it is only the bold text, since the rest,
 * such as the status, may have changed.
 */
const nameOf = (element: Element) =>
  element.getAttribute('href') ??
  element.getAttribute('aria-label') ??
  (element.querySelector('strong') ?? element).textContent.trim()
const elementsNamed = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('a, button, [tabindex]')].filter(element => nameOf(element) === name)

function storeFocus() {
  const element = document.activeElement
  if (!element || element === document.body) return void lastFocus.delete(historyPosition())
  const name = nameOf(element)
  lastFocus.set(historyPosition(), { name, at: elementsNamed(name).indexOf(element as HTMLElement) })
}

function findElement({ name, at }: { name: string; at: number }) {
  const found = elementsNamed(name)
  return found[at] ?? found[0]
}

/** Focuses an element. Returns false if there is none. */
const focus = (element?: HTMLElement | null) => {
  element?.focus({ preventScroll: true })
  return Boolean(element)
}

/** Focuses the headline. If a search field replaces it, focuses the page itself, labelled with the document title. */
function focusHeadline() {
  const headline = document.querySelector<HTMLElement>('h1, main')
  headline?.setAttribute('tabindex', '-1')
  if (headline?.matches('main')) {
    headline.ariaLabel = document.title
    headline.addEventListener('blur', () => (headline.ariaLabel = null), { once: true })
  }
  focus(headline)
  return headline
}

/**
 * Whether the new page has already moved the focus to one of its fields. A focus left over from the previous page
 * doesn't count.
 */
export const hasOwnFocus = () => Boolean(document.activeElement?.closest('main, [role="dialog"], [role="search"]'))

/**
 * Moves the focus to the headline of a new page. After "back", `opener` is the element that had opened the other page:
 * it gets the focus, even if its list appears later.
 */
async function announcePage(opener?: { name: string; at: number }) {
  await afterPaint()
  if (hasOwnFocus()) return
  if (opener && focus(findElement(opener))) return
  const headline = focusHeadline()
  if (!opener) return

  const watcher = new MutationObserver(() => {
    const hasUserMovedFocus = document.activeElement !== headline
    if (hasUserMovedFocus || focus(findElement(opener))) watcher.disconnect()
  })
  watcher.observe(document.body, { childList: true, subtree: true })
  setTimeout(() => watcher.disconnect(), maxListWaitMs)
}

/**
 * Makes page changes noticeable with a screen reader or a keyboard: sets the document title, and moves the focus to the
 * headline, or after "back" to the element that had opened the other page.
 */
export function announcePageChanges() {
  const appName = document.title
  watchEffect(() => {
    const { title, subTitle, state } = pageHeader
    document.title = [state.subject || subTitle, title, appName].filter(Boolean).join(' · ')
  })

  /** Whether a new page is opening that wasn't announced yet. */
  let isNewPage = false
  /** Whether the browser's history has led to the page, for example with "back". */
  let isHistoryStep = false
  router.options.history.listen(() => (isHistoryStep = true))
  router.beforeEach((to, from) => {
    if (!isHistoryStep && to.path !== from.path) storeFocus()
  })
  router.afterEach((to, from, failure) => {
    const isFirstPage = !from.matched.length
    // A search for another term counts as a new page, too.
    const isOtherPage = to.path !== from.path || to.query.q !== from.query.q
    if (!failure && !isFirstPage && isOtherPage) isNewPage = true
    if (!isNewPage) isHistoryStep = false
  })
  // Wait until the page has set its title.
  watch(
    () => pageHeader.state.titles,
    () => {
      if (!isNewPage) return
      void announcePage(isHistoryStep ? lastFocus.get(historyPosition()) : undefined)
      isNewPage = false
      isHistoryStep = false
    },
    { flush: 'post' },
  )
}
