import { effectScope } from 'vue'
import { expect, it, vi } from 'vitest'
import { DeferredWithUpdate } from './DeferredWithUpdate.ts'

it('hands the first answer to then, later ones to update, later failures to mistake', async () => {
  const { promise, resolve, reject } = DeferredWithUpdate.defer<number>()
  const update = vi.fn()
  const mistake = vi.fn()
  const first = promise.then(value => value)
  promise.update(update, false).mistake(mistake, false)
  resolve(1)
  resolve(2)
  reject('offline')
  expect(await first).toBe(1)
  expect(update.mock.calls).toEqual([[2]])
  expect(mistake.mock.calls).toEqual([['offline']])
})

it('delivers nothing after a first failure', async () => {
  const { promise, resolve, reject } = DeferredWithUpdate.defer<number>()
  const update = vi.fn()
  promise.update(update, false)
  reject('offline')
  resolve(1)
  resolve(2)
  await expect(promise).rejects.toBe('offline')
  expect(update).not.toHaveBeenCalled()
})

it('ends callbacks with their owner, also while it delivers', () => {
  const { promise, resolve } = DeferredWithUpdate.defer<number>()
  const owner = effectScope()
  const ended = vi.fn()
  const other = vi.fn()
  promise.update(() => owner.stop(), false)
  promise.update(ended, owner)
  promise.update(other, false)
  resolve(1)
  resolve(2)
  resolve(3)
  expect(ended.mock.calls.length).toBeLessThanOrEqual(1)
  expect(other.mock.calls).toEqual([[2], [3]])
})

it('warns of a callback that nothing ends', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const { promise } = DeferredWithUpdate.defer<number>()
  promise.update(() => undefined)
  effectScope().run(() => promise.update(() => undefined))
  expect(warn).toHaveBeenCalledOnce()
})
