import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope, reactive } from 'vue'
import { appHistory } from './appHistory.ts'
import { router } from './router.ts'

const nothing = { render: () => null }
const currentPath = () => router.currentRoute.value.fullPath

router.addRoute({ path: '/:any(.*)*', component: nothing })
window.location.hash = '#!/news/detail/4'
appHistory.install()
await router.push('/news/detail/4')

beforeEach(async () => {
  while (appHistory.get(2)) appHistory.forgetCurrentPage()
  await router.push('/home')
  await router.push('/news/detail/4')
})

it('going back from a link that was opened leads to the start page, and no further', async () => {
  expect(appHistory.getStartupUrl()).toBe('/news/detail/4')
  appHistory.setStartupUrlIfHome('/tasks')
  expect(appHistory.getStartupUrl()).toBe('/news/detail/4')

  expect(appHistory.goBack()).toBe(true)
  await vi.waitFor(() => expect(currentPath()).toBe('/home'))
  expect(appHistory.goBack()).toBe(false)
  expect(currentPath()).toBe('/home')
})

it('going back closes open layers first, the topmost before the others', () => {
  const closed: string[] = []
  const panel = appHistory.onBack(() => void closed.push('panel'))
  const dialog = appHistory.onBack(() => void closed.push('dialog'))
  expect(appHistory.goBack()).toBeUndefined()
  dialog()
  expect(appHistory.goBack()).toBeUndefined()
  panel()
  expect(closed).toEqual(['dialog', 'panel'])
  expect(currentPath()).toBe('/news/detail/4')
})

it('going back closes the layer that was opened last, whichever was registered first', () => {
  const open = reactive({ menu: false, selection: false })
  const scope = effectScope()
  scope.run(() => {
    for (const name of ['menu', 'selection'] as const) {
      appHistory.onBackWhile(
        () => open[name],
        () => (open[name] = false),
      )
    }
  })
  open.selection = true
  open.menu = true
  expect(appHistory.goBack()).toBeUndefined()
  expect(open).toEqual({ menu: false, selection: true })
  expect(appHistory.goBack()).toBeUndefined()
  expect(open.selection).toBe(false)
  scope.stop()
})

it('goes back only once if the browser’s back button closes a dialog that ends the page', async () => {
  await router.push('/news/edit/4')
  const message = appHistory.onBack(() => {
    message()
    void Promise.resolve().then(appHistory.goBack)
  })
  window.history.back()
  await vi.waitFor(() => expect(currentPath()).toBe('/news/detail/4'))
  await new Promise(done => setTimeout(done, 50))
  expect(currentPath()).toBe('/news/detail/4')
  expect(appHistory.get(-2)).toBe('/home')
})

it('keeps its pages if a guard rejects the step back', async () => {
  const remove = router.beforeEach(() => false)
  appHistory.goBack()
  await new Promise(done => setTimeout(done))
  remove()
  expect(currentPath()).toBe('/news/detail/4')
  expect(appHistory.get(-1)).toBe('/news/detail/4')
  expect(appHistory.get(-2)).toBe('/home')
})

it('does not go back to a replaced page, nor twice to the page below it', async () => {
  await router.push('/settings')
  await router.replace('/news')
  expect(appHistory.get(-2)).toBe('/news/detail/4')
  appHistory.goBack()
  await vi.waitFor(() => expect(currentPath()).toBe('/news/detail/4'))

  await router.push('/news/edit/4')
  await appHistory.leaveFor('/news/detail/4')
  await vi.waitFor(() => expect(currentPath()).toBe('/news/detail/4'))
  expect(appHistory.get(-2)).toBe('/home')
})

it('finds the way back from a page that was inserted and is missing in the browser’s history', async () => {
  await router.push('/handover/detail/1/chat')
  appHistory.insert('/handover/detail/1', -2)
  appHistory.goBack()
  await vi.waitFor(() => expect(currentPath()).toBe('/handover/detail/1'))
  window.history.back()
  await vi.waitFor(() => expect(currentPath()).toBe('/news/detail/4'))
})

it('does not go back to the page just left, after the browser returned to a page that was forgotten', async () => {
  await router.push('/settings')
  appHistory.forgetCurrentPage()
  await router.push('/news')
  window.history.back()
  await vi.waitFor(() => expect(currentPath()).toBe('/settings'))
  appHistory.goBack()
  await vi.waitFor(() => expect(currentPath()).toBe('/news/detail/4'))
})

it('inserts and removes pages', () => {
  appHistory.insert('!/handover/detail/1', -2)
  expect(appHistory.get(-2)).toBe('/handover/detail/1')
  appHistory.forgetCurrentPage()
  expect(appHistory.get(-1)).toBe('/handover/detail/1')
  expect(appHistory.get(99)).toBe(false)
})

it('starts at the link that was opened, but not at the page of another user', () => {
  appHistory.setStartupUrl('/news/detail/4')
  appHistory.ignoreStartOfOtherUser(7)
  expect(appHistory.getStartupUrl()).toBe('/news/detail/4')
  appHistory.setStartupUrl('/tasks/create', 7)
  appHistory.ignoreStartOfOtherUser('7')
  expect(appHistory.getStartupUrl()).toBe('/tasks/create')
  appHistory.ignoreStartOfOtherUser(8)
  expect(appHistory.getStartupUrl()).toBe('/home')
})
