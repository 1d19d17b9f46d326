import { expect, test } from 'vitest'
import { nextTick, shallowRef } from 'vue'
import { pinOccurrence } from './pinOccurrence.ts'

test.for(['0', '20261224'])('an entry that was opened by a link with dayID %s is found offline', async dayID => {
  const request = { taskID: '7', dayID }
  const entry = shallowRef<{ dayID: number }>()
  pinOccurrence(request, entry)
  entry.value = { dayID: 20261224 }
  await nextTick()
  // The cache finds responses by the JSON of their request, so the order and types of the fields matter.
  expect(JSON.stringify(request)).toBe('{"taskID":"7","dayID":"20261224"}')
})
