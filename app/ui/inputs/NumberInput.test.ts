import { Quasar } from 'quasar'
import { expect, test } from 'vitest'
import { createApp, h, nextTick, shallowRef } from 'vue'
import NumberInput from './NumberInput.vue'

test('a phone without a minus on its keypad: the button begins and turns a number, and tells as typing does', async () => {
  const value = shallowRef<number | null>(null)
  const place = document.body.appendChild(document.createElement('div'))
  const set = (next: number | null) => (value.value = next)
  const app = createApp(() => h(NumberInput, { label: 'Freezer', modelValue: value.value, 'onUpdate:modelValue': set }))
  app.use(Quasar).mount(place)
  const told: (number | null)[] = []
  place.addEventListener('change', () => told.push(value.value))
  const input = place.querySelector('input')!
  async function tap() {
    place.querySelector('button')!.click()
    await nextTick()
  }

  await tap()
  expect([input.value, document.activeElement]).toEqual(['-', input])
  input.value += '18'
  input.dispatchEvent(new Event('input'))
  await tap()
  await tap()
  expect(told).toEqual([NaN, 18, -18])
  app.unmount()
})
