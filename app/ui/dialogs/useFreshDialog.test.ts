import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useFreshDialog } from './useFreshDialog.ts'

test('opens no dialog if the user has left the page while its data was loading', async () => {
  const scope = effectScope()
  const { openFresh } = scope.run(() => useFreshDialog(() => undefined))!
  const open = vi.fn<() => undefined>()
  await openFresh(async () => 'Mini', open)
  expect(open).toHaveBeenCalledExactlyOnceWith('Mini')
  const { promise, resolve } = Promise.withResolvers<string>()
  const opening = openFresh(() => promise, open)
  scope.stop()
  resolve('Maxi')
  await opening
  expect(open).toHaveBeenCalledOnce()
})
