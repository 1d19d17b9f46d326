import { pinCheck } from '@/account/pin/pinCheck.ts'
import { appHistory } from '@/core/pages/appHistory.ts'
import { router } from '@/core/pages/router.ts'
import { user } from '@/core/session/user.ts'
import { openDialog, openDialogs, ownDialog, type OpenDialog } from '@/ui/dialogs/dialogs.ts'
import { beforeEach, expect, it, vi } from 'vitest'
import { createApp, defineComponent, type Ref } from 'vue'
import { leaveGuard, type Guarded } from './leaveGuard.ts'

vi.mock('@/account/pin/pinCheck.ts', async () => ({ pinCheck: { isLocked: (await import('vue')).ref(false) } }))
const isLocked = pinCheck.isLocked as Ref<boolean>

router.addRoute({ path: '/:any(.*)*', component: { render: () => null } })
appHistory.install()

const currentPath = () => router.currentRoute.value.fullPath
const buttons = () => {
  const { config } = openDialogs.at(-1)?.props as { config: { buttons: { id: string }[] } }
  return config.buttons.map(button => button.id)
}
const untilAsked = () => vi.waitFor(() => expect(openDialogs).toHaveLength(1))
async function answer(id: string) {
  await untilAsked()
  openDialogs[0]!.close(id)
  await new Promise(done => setTimeout(done))
}

let release: () => void
function arm(guarded: Partial<Guarded> = {}) {
  release = leaveGuard.arm({ isUnsaved: () => true, ...guarded })
}

beforeEach(async () => {
  release?.()
  await router.push('/home')
  await router.push('/news')
})

it.each([
  ['a link', () => void router.push('/tasks'), '/tasks'],
  ['another filter of the list', () => void router.replace('/news?unreadOnly=1'), '/news?unreadOnly=1'],
  ['"back"', () => void appHistory.goBack(), '/home'],
])('asks once before %s, and leaves only if the user agrees', async (_, leave, target) => {
  const discard = vi.fn()
  arm({ discard })
  leave()
  await answer('cancel')
  expect(currentPath()).toBe('/news')

  leave()
  await untilAsked()
  leave()
  await answer('delete')
  await vi.waitFor(() => expect(currentPath()).toBe(target))
  expect(discard).toHaveBeenCalledOnce()
  expect(openDialogs).toHaveLength(0)
})

it('asks only after the app was unlocked', async () => {
  isLocked.value = true
  arm()
  void router.push('/tasks')
  await new Promise(done => setTimeout(done))
  expect(openDialogs).toHaveLength(0)
  isLocked.value = false
  await answer('cancel')
  expect(currentPath()).toBe('/news')
})

it('allows logging out from a required step that covers the question', async () => {
  arm()
  void router.push('/tasks')
  await untilAsked()
  vi.spyOn(user, 'requiredStep').mockReturnValueOnce('reconfirmPrivacy')
  await router.push('/logout')
  expect(currentPath()).toBe('/logout')
})

it('stays on the page if the draft could not be saved', async () => {
  const saveDraft = vi.fn().mockRejectedValueOnce('no connection').mockResolvedValue(undefined)
  arm({ saveDraft })
  void router.push('/tasks')
  await untilAsked()
  expect(buttons()).toEqual(['cancel', 'draft', 'delete'])
  await answer('draft')
  await vi.waitFor(() => expect(saveDraft).toHaveBeenCalled())
  await answer('ok')
  expect(currentPath()).toBe('/news')

  void router.push('/tasks')
  await answer('draft')
  await vi.waitFor(() => expect(currentPath()).toBe('/tasks'))
})

it('closes dialogs above the form before its draft is saved', async () => {
  let isOpen = true
  const closed = openDialog(defineComponent({ render: () => null }), {}).result.catch(() => void (isOpen = false))
  const saveDraft = vi.fn(() => closed)
  arm({ saveDraft })
  void router.push('/tasks')
  await vi.waitFor(() => expect(openDialogs).toHaveLength(2))
  openDialogs[1]!.close('cancel')
  await new Promise(done => setTimeout(done))
  expect(isOpen).toBe(true)

  void router.push('/tasks')
  await vi.waitFor(() => expect(openDialogs).toHaveLength(2))
  openDialogs[1]!.close('draft')
  await vi.waitFor(() => expect(currentPath()).toBe('/tasks'))
  expect(saveDraft).toHaveBeenCalledOnce()
})

it('asks about each unsaved form, the latest first', async () => {
  const order: string[] = []
  const first = leaveGuard.arm({ isUnsaved: () => true, discard: () => order.push('form') })
  const second = leaveGuard.arm({ isUnsaved: () => true, discard: () => order.push('comment') })
  const saved = leaveGuard.arm({ isUnsaved: () => false, discard: () => order.push('saved') })
  void router.push('/tasks')
  await answer('delete')
  await vi.waitFor(() => expect(order).toEqual(['comment']))
  await answer('delete')
  await vi.waitFor(() => expect(currentPath()).toBe('/tasks'))
  expect(order).toEqual(['comment', 'form'])
  for (const end of [first, second, saved]) end()
})

it('"back" in a dialog asks about the dialog only, not about the form below', async () => {
  const discard = vi.fn()
  arm({ discard })
  const close = vi.fn()
  const ends = [appHistory.onBack(close)]
  let isUnsaved = true
  const comment = { isUnsaved: () => isUnsaved, discard: () => void (isUnsaved = false) }
  const dialog = createApp(() => null).provide(ownDialog, {} as OpenDialog)
  ends.push(dialog.runWithContext(() => leaveGuard.arm(comment)))
  appHistory.goBack()
  await answer('delete')
  expect(close).toHaveBeenCalledOnce()
  expect(openDialogs).toHaveLength(0)
  expect(discard).not.toHaveBeenCalled()
  for (const end of ends) end()
})

it('mayLeave() with a form ignores the other unsaved forms', async () => {
  const closed = { isUnsaved: () => false }
  const end = leaveGuard.arm(closed)
  arm()
  expect(await leaveGuard.mayLeave(closed)).toBe(true)
  end()
})

it('warns before the tab is closed only while something is unsaved', () => {
  let unsaved = true
  arm({ isUnsaved: () => unsaved })
  const close = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  expect(close()).toBe(true)
  unsaved = false
  expect(close()).toBe(false)
})

it('asks again after the next page failed to load', async () => {
  router.addRoute({ path: '/lost', component: () => Promise.reject(new Error('The file is gone.')) })
  arm()
  const step = router.push('/lost').catch(() => 'lost')
  await answer('delete')
  expect(await step).toBe('lost')
  void router.push('/tasks')
  await untilAsked()
  await answer('cancel')
  expect(currentPath()).toBe('/news')
})
