import { expect, it, vi } from 'vitest'
import { preserveFocus } from './preserveFocus.ts'

const words = () => document.activeElement?.textContent

it('moves the focus on from a button that was removed or disabled, but not from one that the user has left', async () => {
  document.body.innerHTML = '<div id="app"><ul><li><button>One</button></li><li><button>Two</button></li></ul></div>'
  const [one, two] = document.querySelectorAll('button')
  preserveFocus()
  one!.focus()
  one!.parentElement!.remove()
  await vi.waitFor(() => expect(words()).toBe('Two'))

  two!.disabled = true
  two!.blur()
  await new Promise(done => setTimeout(done))
  two!.disabled = false
  await vi.waitFor(() => expect(words()).toBe('Two'))

  two!.blur()
  await new Promise(done => setTimeout(done))
  two!.parentElement!.append('Something else')
  await new Promise(done => setTimeout(done))
  expect(document.activeElement).toBe(document.body)
})
