import { countedTool, openProducts, type BoardHouse } from '../../api/dashboard/moduleTypes.ts'
import type { BoardRights } from '../../api/dashboard/places.ts'
import type { DashboardListConfig, DashboardModuleSettings } from '../../api/dashboard/records.ts'
import type { Id } from '../../api/common.ts'
import type { TmToolRecord } from '../../api/house/directory.ts'
import type { AnalyticsTool } from '../../api/analytics/statistics.ts'
import type { FastifyRequest } from 'fastify'
import { openFigures } from '../analytics/rights.ts'
import type { Database } from '../core/data/database.ts'
import { visibleQuorls } from '../core/house/directory.ts'
import { rightsTable } from '../core/house/rights.ts'
import { quorlOf, sessionOf } from '../core/house/access.ts'
import { Refusal } from '../core/refusal.ts'
import { calendarFor } from '../tasks/calendar/rights.ts'

export interface BoardAsker extends BoardRights {
  userID: number
  house: BoardHouse
  /** What any of her hotels has: a board is the same in all of them. */
  anyHouse: BoardHouse
}

/** What somebody may do on boards where she works, and what is open to her there. Refused where there are none. */
export function boardAsker(request: FastifyRequest): BoardAsker {
  const { db } = request.server
  const { userID } = sessionOf(request)
  const quorlID = quorlOf(request)
  const places = db
    .all<{ ID: number; products: string; tmTools: string; states: string }>(
      `SELECT ID, products, tmTools, states FROM quorls JOIN memberships ON quorlID = ID
       WHERE userID = ? AND isActivated != '0'`,
      userID,
    )
    .map(({ ID, states, ...place }) => {
      const products: string[] = JSON.parse(place.products)
      const tmTools: TmToolRecord[] = JSON.parse(place.tmTools)
      return { ID, tmTools, products: openProducts(products, tmTools, states.split(',')) }
    })
  const here = places.find(({ ID }) => ID === quorlID)!
  if (!here.products.includes('dashboard')) throw new Refusal(403, 'This no longer exists.')
  const rights = rightsTable(db, userID, [quorlID], ['edit', 'editPreset'])[quorlID]?.dashboard
  let figures: AnalyticsTool[] | undefined
  const houseOf = (some: typeof places): BoardHouse => ({
    products: some.flatMap(({ products }) => products),
    tmTools: some.flatMap(({ tmTools }) => tmTools),
    // Not every request needs them.
    get figures() {
      return (figures ??= [...new Set([...openFigures(request).values()].flatMap(tools => [...tools]))])
    },
  })
  return {
    userID,
    edit: Boolean(rights?.edit),
    editPreset: Boolean(rights?.editPreset),
    house: houseOf([here]),
    anyHouse: houseOf(places),
  }
}

export function requireEdit({ edit }: BoardRights) {
  if (!edit) throw new Refusal(403, 'You are not allowed to do this.')
}

/** Of which hotels the place, the type and the group are that a list is narrowed to: in others it would stay empty. */
const hotelsOfList = (db: Database, { categoryID, locationID, groupID }: DashboardListConfig) =>
  db
    .all<{ quorlID: number }>(
      `SELECT quorlID FROM treeNodes WHERE ID IN (?1, ?2) UNION SELECT quorlID FROM groups WHERE ID = ?3`,
      ...[categoryID, locationID, groupID].map(Number),
    )
    .map(({ quorlID }) => quorlID)

/** The hotels, or the calendars, that a module names by number. */
function namedBy(db: Database, { moduleType, config }: DashboardModuleSettings): number[] {
  let named: (Id | undefined)[] = []
  if (moduleType === 'statistics') named = [config.options.quorlID, config.options.quorlIDCompare]
  if (moduleType === 'list') named = [config.quorlID, ...hotelsOfList(db, config)]
  if (moduleType === 'activityStream') named = [config.streamQuorl]
  if (moduleType === 'currentAppointments') named = config.calendars
  return named.flatMap(one => (one === undefined ? [] : Number(one)))
}

/**
 * Whether all hotels and calendars that a module names anew are open to her. One that was closed since may stay, or she
 * could change nothing else: what it holds is asked for with her rights of that moment.
 */
export function knowsNamed(
  request: FastifyRequest,
  settings: DashboardModuleSettings,
  former?: DashboardModuleSettings,
): boolean {
  const { db } = request.server
  const known = former ? namedBy(db, former) : []
  const named = namedBy(db, settings).filter(one => !known.includes(one))
  if (!named.length) return true

  const session = sessionOf(request)
  if (settings.moduleType === 'currentAppointments') {
    return named.every(calendar => calendarFor(db, session.userID, calendar))
  }
  if (settings.moduleType === 'statistics') {
    const tool = countedTool(settings.config.options.tmType)
    const figures = openFigures(request, named)
    return named.every(hotel => figures.get(hotel)?.has(tool))
  }
  const { open } = visibleQuorls(db, session)
  return named.every(hotel => open.includes(hotel))
}
