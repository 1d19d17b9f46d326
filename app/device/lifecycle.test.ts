import { expect, it, vi } from 'vitest'
import { inBackground, resumes } from './lifecycle.ts'

it('takes a tab for seen only when somebody looks at it, also when the browser wakes it before', () => {
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  const tell = (name: string) => document.dispatchEvent(new Event(name))
  const seen = vi.fn()
  resumes(seen)
  tell('visibilitychange')
  tell('resume')
  expect(inBackground.value).toBe(true)
  expect(seen).not.toHaveBeenCalled()
  hidden.mockReturnValue(false)
  tell('visibilitychange')
  expect(inBackground.value).toBe(false)
  expect(seen).toHaveBeenCalledOnce()
})
