import { expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import ResizeBar from './ResizeBar.vue'

it('adds the distance that the page scrolls during a drag to the height', () => {
  const setHeight = vi.fn()
  const place = document.createElement('div')
  createApp(ResizeBar, { label: 'Height', height: 200, onSet: setHeight }).mount(place)
  const bar = place.querySelector('[role=slider]')!

  bar.dispatchEvent(new PointerEvent('pointerdown', { clientY: 100 }))
  window.scrollTo(0, 50)
  bar.dispatchEvent(new PointerEvent('pointerup', { clientY: 130 }))
  expect(setHeight).toHaveBeenCalledWith(280)
})
