import { expect, it, vi } from 'vitest'
import type { RouterHistory } from 'vue-router'
import { guardFirstPage, interceptFirstPage } from './firstPage.ts'

const first = { position: 3, hasCopy: true }
const copy = { position: 3, isCopy: true }
const second = { position: 4 }

/** What the router shows. */
const shown = { state: first as object, location: '/tasks', createHref: (url: string) => `#!${url}` }
const closeTopmost = vi.fn<() => boolean>()
const router = vi.fn()
interceptFirstPage(() => shown as unknown as RouterHistory)
window.addEventListener('popstate', router)
guardFirstPage(closeTopmost)

it.each([
  {
    title: 'back on the first page: closes the open layer',
    page: first,
    to: copy,
    isLayerOpen: true,
    then: ['forward'],
  },
  { title: 'back on the first page: leaves the app if no layer is open', page: first, to: copy, then: ['back'] },
  { title: 'the return to the first page is hidden from the router', page: first, to: first, then: [] },
  { title: 'forward from the first page: the router opens the second one', page: first, to: second, then: ['open'] },
  { title: 'back on the second page: the router opens the first one', page: second, to: first, then: ['open'] },
  {
    title: 'forward after a link to the current page has given it the position of the next one: the router opens that',
    page: { position: 4 },
    to: second,
    then: ['open'],
  },
  { title: 'two steps back at once lead to the first page, too', page: second, to: copy, then: ['open'] },
])('$title', ({ page, to, isLayerOpen = false, then }) => {
  const results: string[] = []
  vi.spyOn(window.history, 'forward').mockImplementation(() => void results.push('forward'))
  vi.spyOn(window.history, 'back').mockImplementation(() => void results.push('back'))
  router.mockImplementation(() => results.push('open'))
  closeTopmost.mockReturnValue(isLayerOpen)
  shown.state = page
  window.history.replaceState(to, '', '#!/old')

  window.dispatchEvent(Object.assign(new Event('popstate'), { state: to }))
  expect(results).toEqual(then)
  // The first page and its copy have the same address, even if it has changed since the copy was made.
  expect(window.location.hash).toBe(then.includes('open') ? '#!/old' : '#!/tasks')
})
