import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { setOnline, whenOnlineAgain } from './network.ts'

it('tries at once when the server can be reached again, but ever more rarely what fails each time by itself', async () => {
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

it('tries at once whenever somebody comes out of a cellar, however often something has failed there', async () => {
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
