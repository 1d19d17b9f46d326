import type { WorkGroup } from '@api/operations/works/records.ts'
import { expect, test } from 'vitest'
import { casesText } from './workTexts.ts'

const config = { translateSettingConditionToText: (one: string) => one }

test.each<[Partial<WorkGroup>, string]>([
  [{ workStatus: 'waiting' }, 'checkout 11:00'],
  // Waits for the cleaning, not for the guest.
  [{ workStatus: 'waiting', previousWorkID: 7 }, 'checkout'],
  [{ workStatus: 'open' }, 'checkout'],
])('shows the departure time only while the room waits for its guest: %o', (more, text) => {
  const work = { conditions: ['checkout', 'checkin'], etd: 660, previousWorkID: 0, ...more } as WorkGroup
  expect(casesText(work, config)).toBe(text)
})
