import type { AnalyticsArea } from '@api/analytics/statistics.ts'
import { expect, test } from 'vitest'
import { areaRequest, formOfArea } from './areaForm.ts'

const quorls = [
  { ID: 1, name: 'Seaview' },
  { ID: 2, name: 'Park' },
]
const area: AnalyticsArea = {
  ID: 5,
  name: 'Coast',
  quorls,
  users: { 7: ['tasks2'] },
  groups: { 7: ['repairTool', 'member'] },
  // Neither is in the directory of whoever edits it.
  named: [
    { type: 'group', ID: 7, name: 'Finance' },
    { type: 'user', ID: 7, name: 'Dora Fox' },
  ],
  mayChange: 'all',
}
const { users, groups } = area

test.each([
  ['all of it', area, [1, 2], []],
  ['hotels whose figures are switched off', area, [], []],
  ['hotels that others manage', { ...area, mayChange: 'hotels' as const }, [2], [1]],
])('what nobody has touched is saved as it was: %s', (_, one, managed, others) => {
  const read = formOfArea(
    one,
    managed.map(ID => ({ ID })),
  )
  expect(read.others.map(({ ID }) => ID)).toEqual(others)
  const request = areaRequest(read.form, read.others, one.ID)
  expect(request).toEqual({ name: 'Coast', quorls: expect.any(Array), users, groups, areaID: 5 })
  expect(request.quorls.toSorted()).toEqual([1, 2])
})

test('a new cluster has no number, and people without a tick see nothing', () => {
  const { form, others } = formOfArea(undefined, [])
  const people = [{ type: 'user' as const, ID: 3, name: 'Cem Ay' }]
  expect(areaRequest({ ...form, name: ' Coast ', people }, others)).toEqual({
    name: 'Coast',
    quorls: [],
    users: { 3: [] },
    groups: {},
  })
})
