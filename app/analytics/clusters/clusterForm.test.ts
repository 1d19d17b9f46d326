/*
 * Checks that a cluster read into the form and turned back into a request keeps its hotels and
 * permissions, whichever hotels the user manages, and what is sent for a new one.
 */
import type { AnalyticsArea } from '@api/analytics/statistics.ts'
import { expect, test } from 'vitest'
import { areaRequest, formOfArea } from './clusterForm.ts'

const quorls = [
  { ID: 1, name: 'Seaview' },
  { ID: 2, name: 'Park' },
]
/**
 * The user and the group share ID 7 but have different tools, so mixing up the two kinds would
 * show.
 */
const area: AnalyticsArea = {
  ID: 5,
  name: 'Coast',
  quorls,
  users: { 7: ['tasks2'] },
  groups: { 7: ['repairTool', 'member'] },
  // This group and this user aren't visible in the directory of the user who edits the cluster.
  named: [
    { type: 'group', ID: 7, name: 'Finance' },
    { type: 'user', ID: 7, name: 'Dora Fox' },
  ],
  mayChange: 'all',
}
const { users, groups } = area

// After the title come the cluster, the IDs of the managed hotels and those expected as foreign.
// With `mayChange` "all" none is foreign, even if the user manages none.
test.each([
  ['the user manages all hotels', area, [1, 2], []],
  ['the user manages no hotel, as metrics are switched off', area, [], []],
  ['others manage some of the hotels', { ...area, mayChange: 'hotels' as const }, [2], [1]],
])('an unchanged form saves the cluster as it was: %s', (_, one, managed, others) => {
  const read = formOfArea(
    one,
    managed.map(ID => ({ ID })),
  )
  expect(read.foreignHotels.map(({ ID }) => ID)).toEqual(others)
  const request = areaRequest(read.form, read.foreignHotels, one.ID)
  expect(request).toEqual({ name: 'Coast', quorls: expect.any(Array), users, groups, areaID: 5 })
  // Foreign hotels are appended last, which gives 2, 1 in the third case, so the order is evened
  // out first.
  expect(request.quorls.toSorted()).toEqual([1, 2])
})

test('a new cluster is sent without an ID, and a user without a selected tool can see nothing', () => {
  const { form, foreignHotels } = formOfArea(undefined, [])
  const people = [{ type: 'user' as const, ID: 3, name: 'Cem Ay' }]
  expect(areaRequest({ ...form, name: ' Coast ', people }, foreignHotels)).toEqual({
    name: 'Coast',
    quorls: [],
    users: { 3: [] },
    groups: {},
  })
})
