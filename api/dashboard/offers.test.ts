/*
 * Holds the offers from offersFor against the validators and the lists of module and chart types,
 * for a user with full access but no custom tools.
 */
import { expect, test } from 'vitest'
import { areas } from '../org/entryTypes.ts'
import { parseModuleSettings, moduleTypes } from './moduleTypes.ts'
import { offersFor } from './offers.ts'
import { statisticTypes } from './records.ts'

/** Module types of the default dashboard that users can't add themselves. */
const defaultTypes = ['home', 'tippUpdate', 'announcements', 'activityStream']

test('with access to everything, all charts and all modules that users can add are offered', () => {
  const products = ['activityStream', ...Object.values(areas).flatMap(area => ('module' in area ? [area.module] : []))]
  const offers = offersFor({ products, tmTools: [], analyticsTools: ['repairTool', 'guestRequest', 'housekeeping'] })
  const settings = offers.map(offer => offer.settings)
  expect(new Set(offers.map(({ key }) => key)).size).toBe(offers.length)
  // parseModuleSettings drops fields without a validator, so a preset with an unknown field or an
  // invalid value fails here.
  expect(settings.map(parseModuleSettings)).toEqual(settings)
  // A new module type fails here until it is offered or listed in defaultTypes.
  expect([...new Set([...defaultTypes, ...settings.map(({ moduleType }) => moduleType)])].sort()).toEqual(
    Object.keys(moduleTypes).sort(),
  )
  const charts = settings.flatMap(one => (one.moduleType === 'statistics' ? [one.config.type] : []))
  expect([...new Set(charts)].sort()).toEqual([...statisticTypes].sort())
})
