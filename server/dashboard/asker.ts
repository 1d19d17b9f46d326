import { countedTool, openProducts, type BoardHouse } from '../../api/board/moduleTypes.ts'
import type { BoardRights } from '../../api/board/places.ts'
import type { DashboardModuleSettings } from '../../api/board/records.ts'
import type { Id } from '../../api/common.ts'
import type { AnalyticsTool } from '../../api/figures/statistics.ts'
import type { FastifyRequest } from 'fastify'
import { openFigures } from '../analytics/rights.ts'
import { visibleQuorls } from '../core/house/directory.ts'
import { rightsTable } from '../core/house/rights.ts'
import { quorlOf, sessionOf } from '../core/requests/access.ts'
import { Refusal } from '../core/requests/refusal.ts'
import { calendarFor } from '../tasks/calendar/rights.ts'

export interface BoardAsker extends BoardRights {
  userID: number
  house: BoardHouse
}

/** What somebody may do on boards where she works, and what is open to her there. Refused where there are none. */
export function boardAsker(request: FastifyRequest): BoardAsker {
  const { db } = request.server
  const { userID } = sessionOf(request)
  const quorlID = quorlOf(request)
  const place = db.get<{ products: string; tmTools: string; states: string }>(
    'SELECT products, tmTools, states FROM quorls JOIN memberships ON quorlID = ID WHERE ID = ? AND userID = ?',
    quorlID,
    userID,
  )!
  const products = JSON.parse(place.products)
  if (!products.includes('dashboard')) throw new Refusal(403, 'This is no longer there.')
  const tmTools = JSON.parse(place.tmTools)
  const rights = rightsTable(db, userID, [quorlID], ['edit', 'editPreset'])[quorlID]?.dashboard
  let figures: AnalyticsTool[] | undefined
  return {
    userID,
    edit: Boolean(rights?.edit),
    editPreset: Boolean(rights?.editPreset),
    house: {
      products: openProducts(products, tmTools, place.states.split(',')),
      tmTools,
      // Not every request needs them.
      get figures() {
        return (figures ??= [...new Set([...openFigures(request).values()].flatMap(tools => [...tools]))])
      },
    },
  }
}

export function requireEdit({ edit }: BoardRights) {
  if (!edit) throw new Refusal(403, 'You are not allowed to do this.')
}

/** Whether all hotels and calendars that a module names by number are open to her. */
export function knowsNamed(request: FastifyRequest, { moduleType, config }: DashboardModuleSettings): boolean {
  const { db } = request.server
  const session = sessionOf(request)
  const isOpen = (quorlID: Id | undefined) =>
    quorlID === undefined || visibleQuorls(db, session).open.includes(Number(quorlID))

  if (moduleType === 'statistics') {
    const { tmType, quorlID, quorlIDCompare } = config.options
    const hotels = [quorlID, quorlIDCompare].flatMap(one => (one === undefined ? [] : Number(one)))
    const open = hotels.length ? openFigures(request, hotels) : undefined
    return hotels.every(hotel => open!.get(hotel)?.has(countedTool(tmType)))
  }
  if (moduleType === 'list') return isOpen(config.quorlID)
  if (moduleType === 'activityStream') return isOpen(config.streamQuorl)
  if (moduleType === 'currentAppointments') {
    return config.calendars.every(calendar => calendarFor(db, session.userID, Number(calendar)))
  }
  return true
}
