import { areaInfo, areas, type NotificationArea } from '../../../api/org/entryTypes.ts'
import { translateDefaultNames } from '../../../api/texts/defaultNames.ts'
import type { Database } from '../data/database.ts'
import { textsFor } from '../texts.ts'
import { rightsTable } from './rights.ts'
import { toolsOf } from './tools.ts'

/** Kinds of notifications. The names are texts of the section "header". */
const names: Record<NotificationArea, string> = {
  handover: 'Handovers',
  news: 'News',
  idea: 'Ideas',
  article: 'Handbook',
  task: 'Tasks',
  calendar: 'Calendar',
  repair: 'Repairs',
  guest: 'Guest requests',
  housekeeping: 'Housekeeping',
  ppm: 'Preventive maintenance',
  moment: 'Moments',
  tool: '',
}

/** Areas that require a permission to read them. All other areas are open to users who aren't locked out. */
const areasWithPermission: NotificationArea[] = ['housekeeping', 'ppm', 'moment']

/**
 * Returns the kinds of notifications that a user can get in any of their hotels, with the names that their home hotel
 * uses.
 */
export function notificationKinds(db: Database, userID: number): { type: string; name: string }[] {
  const memberships = db.all<{ quorlID: number; products: string; states: string }>(
    `SELECT quorlID, products, states FROM memberships JOIN quorls ON quorls.ID = quorlID
     WHERE userID = ? AND isActivated != '0'`,
    userID,
  )
  const home = db.get<{ wording: string | null }>(
    "SELECT globals ->> 'wording' AS wording FROM quorls WHERE ID = (SELECT homequorlID FROM users WHERE ID = ?)",
    userID,
  )!
  const wording = JSON.parse(home.wording ?? '{}') as Record<string, string>
  const quorlIDs = memberships.map(({ quorlID }) => quorlID)
  const rights = rightsTable(db, userID, quorlIDs)
  const texts = textsFor(db, userID)

  /** Returns the hotels in which the user may read the entries of this area. */
  function hotelsWithAccess(area: NotificationArea) {
    const { lock = '' } = areaInfo(area)
    const needsPermission = areasWithPermission.includes(area)
    return memberships.filter(
      ({ quorlID, states }) => !states.split(',').includes(lock) && (!needsPermission || rights[quorlID]?.[area]),
    )
  }

  /** Returns the name of the notifications in this area, or undefined if the user gets none. */
  function findName(area: NotificationArea): string | undefined {
    const hotels = hotelsWithAccess(area)
    // Moments can be used without a module in the menu.
    const { module = 'moments' } = areaInfo(area)
    if (area !== 'tool') {
      const isUsed = hotels.some(({ products }) => JSON.parse(products).includes(module))
      return isUsed ? (wording[module] ?? names[area]) : undefined
    }
    // Hotels name their custom task tools themselves.
    const tools = hotels.flatMap(({ quorlID }) => toolsOf(db, quorlID))
    if (!tools.length) return undefined
    const toolNames = new Set(tools.map(tool => translateDefaultNames(texts, tool.name)))
    return wording[module] ?? [...toolNames].join(', ')
  }

  const kinds: { type: string; name: string }[] = []
  for (const area of Object.keys(names) as NotificationArea[]) {
    const name = findName(area)
    if (name !== undefined) kinds.push({ type: areas[area].notificationType, name })
  }
  return kinds
}
