import { countedTool, accessibleProducts, type DashboardAccess } from '../../api/dashboard/moduleTypes.ts'
import type { BoardRights } from '../../api/dashboard/modulePositions.ts'
import type { DashboardListConfig, DashboardModuleSettings } from '../../api/dashboard/records.ts'
import type { Id } from '../../api/common.ts'
import type { TmToolRecord } from '../../api/org/directory.ts'
import type { AnalyticsTool } from '../../api/analytics/statistics.ts'
import type { FastifyRequest } from 'fastify'
import { metricAccess } from '../analytics/rights.ts'
import type { Database } from '../core/data/database.ts'
import { visibleQuorls } from '../core/org/directory.ts'
import { rightsTable } from '../core/org/rights.ts'
import { quorlOf, sessionOf } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'
import { calendarFor } from '../tasks/calendar/rights.ts'

export interface BoardAccess extends BoardRights {
  userID: number
  currentHotel: DashboardAccess
  /** Access in any of the user's hotels, since the dashboard is the same in all of them. */
  anyHotel: DashboardAccess
}

/**
 * Returns the user's permissions for dashboards in the current hotel, and what is available there. Throws if the hotel
 * has no dashboards.
 */
export function boardAccess(request: FastifyRequest): BoardAccess {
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
      return { ID, tmTools, products: accessibleProducts(products, tmTools, states.split(',')) }
    })
  const currentPlace = places.find(({ ID }) => ID === quorlID)!
  if (!currentPlace.products.includes('dashboard')) throw new HttpError(403, 'This no longer exists.')
  const rights = rightsTable(db, userID, [quorlID], ['edit', 'editPreset'])[quorlID]?.dashboard
  let analyticsTools: AnalyticsTool[] | undefined
  const availableIn = (selectedPlaces: typeof places): DashboardAccess => ({
    products: selectedPlaces.flatMap(({ products }) => products),
    tmTools: selectedPlaces.flatMap(({ tmTools }) => tmTools),
    // A getter, so that the tools are only determined if needed.
    get analyticsTools() {
      return (analyticsTools ??= [...new Set([...metricAccess(request).values()].flatMap(tools => [...tools]))])
    },
  })
  return {
    userID,
    edit: Boolean(rights?.edit),
    editPreset: Boolean(rights?.editPreset),
    currentHotel: availableIn([currentPlace]),
    anyHotel: availableIn(places),
  }
}

export function requireEdit({ edit }: BoardRights) {
  if (!edit) throw new HttpError(403, 'You are not allowed to do this.')
}

/**
 * Returns the hotels of the location, type and group that a list is filtered by. For all other hotels, the list would
 * be empty.
 */
const hotelsOfList = (db: Database, { categoryID, locationID, groupID }: DashboardListConfig) =>
  db
    .all<{ quorlID: number }>(
      `SELECT quorlID FROM treeNodes WHERE ID IN (?1, ?2) UNION SELECT quorlID FROM groups WHERE ID = ?3`,
      ...[categoryID, locationID, groupID].map(Number),
    )
    .map(({ quorlID }) => quorlID)

/** Returns the IDs of the hotels or calendars that a module uses. */
function referencedIDs(db: Database, { moduleType, config }: DashboardModuleSettings): number[] {
  let usedIDs: (Id | undefined)[] = []
  if (moduleType === 'statistics') usedIDs = [config.options.quorlID, config.options.quorlIDCompare]
  if (moduleType === 'list') usedIDs = [config.quorlID, ...hotelsOfList(db, config)]
  if (moduleType === 'activityStream') usedIDs = [config.streamQuorl]
  if (moduleType === 'currentAppointments') usedIDs = config.calendars
  return usedIDs.flatMap(one => (one === undefined ? [] : Number(one)))
}

/**
 * Whether the user may see all hotels and calendars that were added to a module. Those that it already had may stay,
 * even if they are no longer accessible: otherwise the user couldn't change anything else. Their data has its own
 * access checks.
 */
export function canSeeReferenced(
  request: FastifyRequest,
  settings: DashboardModuleSettings,
  former?: DashboardModuleSettings,
): boolean {
  const { db } = request.server
  const previousIDs = former ? referencedIDs(db, former) : []
  const addedIDs = referencedIDs(db, settings).filter(ID => !previousIDs.includes(ID))
  if (!addedIDs.length) return true

  const session = sessionOf(request)
  if (settings.moduleType === 'currentAppointments') {
    return addedIDs.every(calendar => calendarFor(db, session.userID, calendar))
  }
  if (settings.moduleType === 'statistics') {
    const tool = countedTool(settings.config.options.tmType)
    const access = metricAccess(request, addedIDs)
    return addedIDs.every(hotel => access.get(hotel)?.has(tool))
  }
  const { open } = visibleQuorls(db, session)
  return addedIDs.every(hotel => open.includes(hotel))
}
