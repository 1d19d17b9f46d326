import { Quasar } from 'quasar'
import { expect, test } from 'vitest'
import { createApp, h, nextTick, shallowRef } from 'vue'
import NumberInput from './NumberInput.vue'

test('the minus button starts or negates a number, and triggers the same events as typing', async () => {
  const value = shallowRef<number | null>(null)
  const container = document.body.appendChild(document.createElement('div'))
  const set = (next: number | null) => (value.value = next)
  const app = createApp(() => h(NumberInput, { label: 'Freezer', modelValue: value.value, 'onUpdate:modelValue': set }))
  app.use(Quasar).mount(container)
  const emitted: (number | null)[] = []
  container.addEventListener('change', () => emitted.push(value.value))
  const input = container.querySelector('input')!
  async function tap() {
    container.querySelector('button')!.click()
    await nextTick()
  }

  await tap()
  expect([input.value, document.activeElement]).toEqual(['-', input])
  input.value += '18'
  input.dispatchEvent(new Event('input'))
  await tap()
  await tap()
  expect(emitted).toEqual([NaN, 18, -18])
  app.unmount()
})
