import { expect, test } from 'vitest'
import { columnsOf } from '../../api/analytics/tableColumns.ts'
import { statTables } from '../../api/analytics/columns.ts'
import { openHotel } from '../testing/fixture.ts'
import { requireMetric } from './metrics.ts'

/** Tables whose columns aren't daily metrics. */
const otherTables = ['activeUsersTableModule', 'activeDevicesTableModule', 'taskCompletionTableModule']

test.each(statTables.filter(table => !otherTables.includes(table)))(
  'there is a metric for each key of %s',
  async table => {
    const { app } = await openHotel()
    const columns = columnsOf(table, { type: 'REPAIR', labels: [{ ID: 1, name: 'Baby cot' }] })
    expect(new Set(columns.map(({ uniqueId }) => uniqueId)).size).toBe(columns.length)
    for (const key of columns.flatMap(({ keys }) => keys)) expect(() => requireMetric(app.db, key)).not.toThrow()
  },
)
