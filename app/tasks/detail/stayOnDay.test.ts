import { expect, test } from 'vitest'
import { nextTick, shallowRef } from 'vue'
import { stayOnDay } from './stayOnDay.ts'

test.for(['0', '20261224'])('what is done on the day of a link (%s) is found there without network', async dayID => {
  const asked = { taskID: '7', dayID }
  const entry = shallowRef<{ dayID: number }>()
  stayOnDay(asked, entry)
  entry.value = { dayID: 20261224 }
  await nextTick()
  // The device knows answers by the words of their requests.
  expect(JSON.stringify(asked)).toBe('{"taskID":"7","dayID":"20261224"}')
})
