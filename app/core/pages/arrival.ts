import { watch, watchEffect } from 'vue'
import { afterPaint } from '../afterPaint.ts'
import { pageHeader } from './pageHeader.ts'
import { router } from './router.ts'

/** What had the focus when a page was left, by the page's place in the browser's history: its name, and which of that name. */
const left = new Map<number, { name: string; at: number }>()
const place = () => Number(window.history.state?.position)

/** For as long as a list may take to be there again, in milliseconds. */
const patience = 5000

/** Of a row or a room only what is printed boldly: how it stands may have changed meanwhile. */
const nameOf = (element: Element) =>
  element.getAttribute('href') ??
  element.getAttribute('aria-label') ??
  (element.querySelector('strong') ?? element).textContent.trim()
const namesakes = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('a, button, [tabindex]')].filter(one => nameOf(one) === name)

function remember() {
  const element = document.activeElement
  if (!element || element === document.body) return void left.delete(place())
  const name = nameOf(element)
  left.set(place(), { name, at: namesakes(name).indexOf(element as HTMLElement) })
}

function find({ name, at }: { name: string; at: number }) {
  const found = namesakes(name)
  return found[at] ?? found[0]
}

const focus = (element?: HTMLElement | null) => {
  element?.focus({ preventScroll: true })
  return Boolean(element)
}

/** Where a search field takes the place of the headline, the page itself, which is called by its title then. */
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

/** The new page may have led the focus to a field of its own. What is left of the former one doesn't count. */
export const isTaken = () => Boolean(document.activeElement?.closest('main, [role="dialog"], [role="search"]'))

async function arrive(opener?: { name: string; at: number }) {
  await afterPaint()
  if (isTaken() || (opener && focus(find(opener)))) return
  const headline = focusHeadline()
  if (!opener) return
  const watcher = new MutationObserver(() => {
    if (document.activeElement !== headline || focus(find(opener))) watcher.disconnect()
  })
  watcher.observe(document.body, { childList: true, subtree: true })
  setTimeout(() => watcher.disconnect(), patience)
}

/**
 * Tells people who hear the app, or use it by keyboard, that another page is there: it has a title of its own, and the
 * focus is on its headline, or after "back" on what had led away from it.
 */
export function followArrivals() {
  const appName = document.title
  watchEffect(() => {
    const { title, subTitle, state } = pageHeader
    document.title = [state.subject || subTitle, title, appName].filter(Boolean).join(' · ')
  })

  let isNew = false
  let isBack = false
  router.options.history.listen(() => (isBack = true))
  router.beforeEach((to, from) => {
    if (!isBack && to.path !== from.path) remember()
  })
  router.afterEach((to, from, failure) => {
    // What was searched anew is another page, too.
    const isOther = to.path !== from.path || to.query.q !== from.query.q
    isNew ||= !failure && from.matched.length > 0 && isOther
    if (!isNew) isBack = false
  })
  // Only then is it known what the page is called.
  watch(
    () => pageHeader.state.keys,
    () => {
      if (!isNew) return
      void arrive(isBack ? left.get(place()) : undefined)
      isNew = isBack = false
    },
    { flush: 'post' },
  )
}
