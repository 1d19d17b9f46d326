/*
 * Fires synthetic events at the document while a spy decides what `document.hidden` returns, so
 * that one return to the foreground must give exactly one callback.
 */
import { expect, it, vi } from 'vitest'
import { inBackground, onResume } from './lifecycle.ts'

it('counts a tab as seen only once it is visible, even if the browser resumes it in the background', () => {
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  const dispatch = (name: string) => document.dispatchEvent(new Event(name))
  const seen = vi.fn()
  onResume(seen)
  dispatch('visibilitychange')
  // The handler reads `document.hidden` again, which is still true, so this event changes nothing.
  dispatch('resume')
  expect(inBackground.value).toBe(true)
  expect(seen).not.toHaveBeenCalled()
  hidden.mockReturnValue(false)
  dispatch('visibilitychange')
  expect(inBackground.value).toBe(false)
  expect(seen).toHaveBeenCalledOnce()
})
