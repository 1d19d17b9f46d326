import { toSeconds } from '@/core/time/dateTexts.ts'
import { Quasar } from 'quasar'
import { expect, test } from 'vitest'
import { createApp, h, nextTick, shallowRef } from 'vue'
import DateTimeInput from './DateTimeInput.vue'

test('text that can’t be parsed stays, and makes the value NaN until it is corrected', async () => {
  const value = shallowRef<number | null>(toSeconds(new Date(2026, 11, 24, 9)))
  const container = document.body.appendChild(document.createElement('div'))
  const set = (next: number | null) => (value.value = next)
  const app = createApp(() =>
    h(DateTimeInput, { label: 'Ends', usualMinute: 24 * 60 - 1, modelValue: value.value, 'onUpdate:modelValue': set }),
  )
  app.use(Quasar).mount(container)
  const [day, time] = [...container.querySelectorAll('input')] as [HTMLInputElement, HTMLInputElement]
  async function type(input: HTMLInputElement, text: string) {
    input.value = text
    for (const name of ['input', 'change']) input.dispatchEvent(new Event(name))
    await nextTick()
  }

  await type(day, '31.11.2026')
  await type(time, '17:30')
  expect([value.value, day.value, time.value]).toEqual([NaN, '31.11.2026', '17:30'])
  await type(day, '30.11.2026')
  expect(value.value).toBe(toSeconds(new Date(2026, 10, 30, 17, 30)))
  await type(time, 'noon')
  expect([value.value, time.value]).toEqual([NaN, 'noon'])
  await type(time, '')
  expect([value.value, time.value]).toEqual([toSeconds(new Date(2026, 10, 30, 17, 30)), '17:30'])
  await type(day, '')
  expect([value.value, time.value]).toEqual([null, ''])
  // Selecting a day sets the time to the end of that day, also after a typing error.
  await type(day, '24.13.2026')
  await type(day, '24.12.2026')
  expect([value.value, time.value]).toEqual([toSeconds(new Date(2026, 11, 24, 23, 59)), '23:59'])
  app.unmount()
})
