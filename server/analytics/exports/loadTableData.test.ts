/*
 * Loads one table after another from the same small set of repairs and checks which rows come
 * back, for the period and for the one before it. The cases differ only in the settings that they
 * lay over a common request for repairs in two hotels.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { TableExportRequest } from '../../../api/analytics/export.ts'
import { backgroundSession } from '../../core/accounts/sessions.ts'
import { reportContext } from '../../entries/reports/report.ts'
import { ann, ben } from '../../tasks/fixture.ts'
import { createNewYearHotel } from '../entries/fixture.ts'
import { loadTableData } from './loadTableData.ts'

afterEach(() => void vi.useRealTimers())

const [seaview, park] = [1, 2]
/**
 * The clusters overlap on purpose: Seaview belongs to both.
 */
const clusters = {
  area: { name: 'Coast', quorlIDs: [seaview] },
  areaCompare: { name: 'All', quorlIDs: [seaview, park] },
}
const dayBefore = { startDateCompare: '30.12.2026', endDateCompare: '30.12.2026' }

test('loads the rows of each kind of table, and those of the comparison period', async () => {
  const { app, entry, goTo } = await createNewYearHotel()
  // One repair falls on the day of `dayBefore`, the other into the period from 31 December to 1
  // January.
  await entry('30 9:00', 'REPAIR')
  await entry('31 9:00', 'REPAIR', { '31 10:00': 'do' })
  goTo('3 9:00')
  const reader = reportContext({ server: app, session: backgroundSession(app.db, ann) })

  type Rows = (string | number)[]
  const cases: [title: string, settings: Partial<TableExportRequest['reportParams']>, now: Rows, before?: Rows][] = [
    ['hotels', {}, [seaview, park]],
    ['hotels in two periods', dayBefore, [seaview, park], [seaview, park]],
    ['hotels of a cluster', { area: clusters.area }, [seaview]],
    ['two clusters, always in one period', { ...clusters, ...dayBefore }, ['Coast', 'All']],
    ['users of a hotel', { quorlIds: [seaview], byPerson: true }, [ann, ben]],
    ['users in two periods', { quorlIds: [seaview], byPerson: true, ...dayBefore }, [ann, ben], [ann]],
    ['active users, by hotel even for two clusters', { ...clusters, table: 'activeUsersTableModule' }, [seaview]],
    ['checklists, by task', { table: 'taskCompletionTableModule' }, []],
  ]
  for (const [title, settings, now, before] of cases) {
    const data = await loadTableData(reader, {
      table: 'createDoneTableModule',
      selectedTool: 'repairTool',
      type: 'REPAIR',
      quorlIds: [seaview, park],
      startDate: '31.12.2026',
      endDate: '01.01.2027',
      ...settings,
    })
    // Keys of an object are strings, and those that look like whole numbers are listed in
    // ascending order, so IDs are expected that way.
    expect(Object.keys(data.now.metrics), title).toEqual(now.map(String))
    // Without a `before` in the case, this also checks that no second period was loaded.
    expect(data.before && Object.keys(data.before.metrics), title).toEqual(before?.map(String))
  }
})
