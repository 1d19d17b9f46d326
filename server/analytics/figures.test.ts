import { expect, test } from 'vitest'
import { columnsOf } from '../../api/analytics/catalogue.ts'
import { statTables } from '../../api/analytics/columns.ts'
import { openHotel } from '../testing/fixture.ts'
import { figureOf } from './figures.ts'

/** What isn't made of the figures of days. */
const others = ['activeUsersTableModule', 'activeDevicesTableModule', 'taskCompletionTableModule']

test.each(statTables.filter(table => !others.includes(table)))('there is a figure for each key of %s', async table => {
  const { app } = await openHotel()
  const columns = columnsOf(table, { type: 'REPAIR', labels: [{ ID: 1, name: 'Baby cot' }] })
  expect(new Set(columns.map(({ uniqueId }) => uniqueId)).size).toBe(columns.length)
  for (const key of columns.flatMap(({ keys }) => keys)) expect(() => figureOf(app.db, key)).not.toThrow()
})
