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
import { requireCurrentQuorl, sessionOf } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'
import { calendarFor } from '../tasks/calendar/calendarRights.ts'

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
  const quorlID = requireCurrentQuorl(request)
  const hotels = hotelsOfUser(db, userID)
  const currentHotel = hotels.find(({ ID }) => ID === quorlID)!
  if (!currentHotel.products.includes('dashboard')) throw new HttpError(403, 'This no longer exists.')
  const rights = rightsTable(db, userID, [quorlID], ['edit', 'editPreset'])[quorlID]?.dashboard

  let analyticsTools: AnalyticsTool[] | undefined
  const accessIn = (selectedHotels: Hotel[]): DashboardAccess => ({
    products: selectedHotels.flatMap(({ products }) => products),
    tmTools: selectedHotels.flatMap(({ tmTools }) => tmTools),
    // A getter, so that the tools are only determined if needed.
    get analyticsTools() {
      analyticsTools ??= toolsWithAnalytics(request)
      return analyticsTools
    },
  })
  return {
    userID,
    edit: Boolean(rights?.edit),
    editPreset: Boolean(rights?.editPreset),
    currentHotel: accessIn([currentHotel]),
    anyHotel: accessIn(hotels),
  }
}

/** A hotel with the products and tools to which the user has access. */
interface Hotel {
  ID: number
  products: string[]
  tmTools: TmToolRecord[]
}

function hotelsOfUser(db: Database, userID: number): Hotel[] {
  const rows = db.all<{ ID: number; products: string; tmTools: string; states: string }>(
    `SELECT ID, products, tmTools, states FROM quorls JOIN memberships ON quorlID = ID
     WHERE userID = ? AND isActivated != '0'`,
    userID,
  )
  return rows.map(row => {
    const tmTools: TmToolRecord[] = JSON.parse(row.tmTools)
    // `states` contains a lock, such as "noHandbook", for each area that the user has no access to.
    const products = accessibleProducts(JSON.parse(row.products), tmTools, row.states.split(','))
    return { ID: row.ID, products, tmTools }
  })
}

/** Returns the tools whose metrics the user may see in any of their hotels. */
function toolsWithAnalytics(request: FastifyRequest): AnalyticsTool[] {
  const toolsByHotel = [...metricAccess(request).values()]
  return [...new Set(toolsByHotel.flatMap(tools => [...tools]))]
}

export function requireEdit({ edit }: BoardRights) {
  if (!edit) throw new HttpError(403, 'You don’t have permission to do this.')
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
  return usedIDs.filter(ID => ID !== undefined).map(Number)
}

/**
 * Whether the user may see all hotels and calendars that were added to a module. Those that it already had may stay,
 * even if they are no longer accessible: otherwise the user couldn't change anything else. Their data has its own
 * access checks.
 */
export function canSeeReferenced(
  request: FastifyRequest,
  settings: DashboardModuleSettings,
  previousSettings?: DashboardModuleSettings,
): boolean {
  const { db } = request.server
  const previousIDs = previousSettings ? referencedIDs(db, previousSettings) : []
  const addedIDs = referencedIDs(db, settings).filter(ID => !previousIDs.includes(ID))
  if (!addedIDs.length) return true

  const session = sessionOf(request)
  if (settings.moduleType === 'currentAppointments') {
    return addedIDs.every(calendarID => calendarFor(db, session.userID, calendarID))
  }
  if (settings.moduleType === 'statistics') {
    const tool = countedTool(settings.config.options.tmType)
    const access = metricAccess(request, addedIDs)
    return addedIDs.every(quorlID => access.get(quorlID)?.has(tool))
  }
  const { accessibleIDs } = visibleQuorls(db, session)
  return addedIDs.every(quorlID => accessibleIDs.includes(quorlID))
}
