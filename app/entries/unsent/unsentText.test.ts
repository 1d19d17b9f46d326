import { expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { autosave } from './unsentText.ts'

test('closing a form cancels a pending save', async () => {
  vi.useFakeTimers()
  const text = ref('')
  const store = vi.fn()
  const scope = effectScope()
  scope.run(() => autosave([text], store))
  text.value = 'Dust'
  await nextTick()
  scope.stop()
  vi.runAllTimers()
  expect(store).toHaveBeenCalledTimes(1)
})

test("an unchanged form doesn't overwrite what another tab has stored", () => {
  const store = vi.fn()
  const scope = effectScope()
  scope.run(() => autosave([ref('')], store))
  document.dispatchEvent(new Event('visibilitychange'))
  scope.stop()
  expect(store).not.toHaveBeenCalled()
})
