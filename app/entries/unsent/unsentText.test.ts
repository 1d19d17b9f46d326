import { expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { storeInTime } from './unsentText.ts'

test('what was given up with the form isn’t kept after all', async () => {
  vi.useFakeTimers()
  const text = ref('')
  const store = vi.fn()
  const scope = effectScope()
  scope.run(() => storeInTime([text], store))
  text.value = 'Dust'
  await nextTick()
  scope.stop()
  vi.runAllTimers()
  expect(store).toHaveBeenCalledTimes(1)
})

test('a form in which nobody has written leaves alone what another tab keeps', () => {
  const store = vi.fn()
  const scope = effectScope()
  scope.run(() => storeInTime([ref('')], store))
  document.dispatchEvent(new Event('visibilitychange'))
  scope.stop()
  expect(store).not.toHaveBeenCalled()
})
