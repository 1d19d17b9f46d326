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

  /** Returns the hotels in which the user may read the entries of this area. */
  function hotelsWithAccess(area: NotificationArea) {
    const { lock = '' } = areaInfo(area)
    const needsPermission = areasWithPermission.includes(area)
    return memberships.filter(
      ({ quorlID, states }) => !states.split(',').includes(lock) && (!needsPermission || rights[quorlID]?.[area]),
    )
  }

  const texts = textsFor(db, userID)
  const tools = hotelsWithAccess('tool').flatMap(({ quorlID }) => toolsOf(db, quorlID))
  const kinds: { type: string; name: string }[] = []
  for (const area of Object.keys(names) as NotificationArea[]) {
    // Moments can be used without a module in the menu.
    const { module = 'moments' } = areaInfo(area)
    let name = names[area]
    let canGet: boolean
    if (area === 'tool') {
      // Hotels name their custom task tools themselves.
      const toolNames = new Set(tools.map(tool => translateDefaultNames(texts, tool.name)))
      name = [...toolNames].join(', ')
      canGet = tools.length > 0
    } else {
      canGet = hotelsWithAccess(area).some(({ products }) => JSON.parse(products).includes(module))
    }
    if (canGet) kinds.push({ type: areas[area].notificationType, name: wording[module] ?? name })
  }
  return kinds
}
