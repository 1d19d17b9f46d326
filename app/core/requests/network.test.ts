import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { setOnline, whenOnlineAgain } from './network.ts'

it('retries at once after reconnecting, but with growing delays if the same request fails every time', async () => {
  vi.useFakeTimers()
  const attempt = vi.fn(() => true)
  const stop = whenOnlineAgain(attempt)
  async function flicker() {
    setOnline(false)
    await nextTick()
    setOnline(true)
    await nextTick()
  }
  await flicker()
  expect(attempt).toHaveBeenCalledTimes(1)
  for (let i = 0; i < 100; i++) await flicker()
  expect(attempt).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(6_000)
  expect(attempt).toHaveBeenCalledTimes(2)
  await flicker()
  await vi.advanceTimersByTimeAsync(6_000)
  expect(attempt).toHaveBeenCalledTimes(2)
  stop()
  await vi.advanceTimersByTimeAsync(6_000)
  expect(attempt).toHaveBeenCalledTimes(2)
})

it('retries at once after each longer time offline, however often the attempt has failed', async () => {
  vi.useFakeTimers()
  const attempt = vi.fn(() => true)
  const stop = whenOnlineAgain(attempt)
  for (let visits = 1; visits < 9; visits++) {
    setOnline(false)
    await vi.advanceTimersByTimeAsync(10_000)
    setOnline(true)
    await nextTick()
    expect(attempt).toHaveBeenCalledTimes(visits)
  }
  stop()
})
