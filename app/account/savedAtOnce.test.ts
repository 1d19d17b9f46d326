import { openDialogs } from '@/ui/dialogs.ts'
import { expect, test } from 'vitest'
import { ref } from 'vue'
import { savedAtOnce } from './savedAtOnce.ts'

test('quick changes are sent one after the other, and the last one counts', async () => {
  const hour = ref(8)
  const sent: number[] = []
  const change = savedAtOnce(hour, async value => ({ success: sent.push(value) > 0 }))
  await Promise.all([change(9), change(10), change(11)])
  expect([sent, hour.value]).toEqual([[9, 11], 11])
})

test('what can not be saved goes back to what was saved last, and is told', async () => {
  const hour = ref(8)
  const change = savedAtOnce(hour, async value => ({ success: value < 12 }))
  await change(9)
  await change(12)
  expect(hour.value).toBe(9)
  expect(openDialogs).toHaveLength(1)
})
