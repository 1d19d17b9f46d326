import type { WorkGroup } from '@api/operations/works/records.ts'
import { expect, test } from 'vitest'
import { casesText } from './workTexts.ts'

const house = { translateSettingConditionToText: (one: string) => one }

test.each<[Partial<WorkGroup>, string]>([
  [{ workStatus: 'waiting' }, 'checkout 11:00'],
  // She waits for whoever cleans there before, and no guest.
  [{ workStatus: 'waiting', previousWorkID: 7 }, 'checkout'],
  [{ workStatus: 'open' }, 'checkout'],
])('whoever cleans a room reads until when its guest is still there: %o', (more, text) => {
  const work = { conditions: ['checkout', 'checkin'], etd: 660, previousWorkID: 0, ...more } as WorkGroup
  expect(casesText(work, house)).toBe(text)
})
