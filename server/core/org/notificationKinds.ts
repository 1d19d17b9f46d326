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
  const granted = rightsTable(
    db,
    userID,
    memberships.map(({ quorlID }) => quorlID),
  )
  const membershipsWith = (area: NotificationArea, has: (place: { quorlID: number; products: string[] }) => boolean) =>
    memberships.filter(
      ({ quorlID, products, states }) =>
        !states.split(',').includes(areaInfo(area).lock ?? '') &&
        (!areasWithPermission.includes(area) || granted[quorlID]?.[area]) &&
        has({ quorlID, products: JSON.parse(products) }),
    )
  const texts = textsFor(db, userID)
  // Hotels name their custom task tools themselves. Moments can be used without a module in the menu.
  const tools = membershipsWith('tool', () => true).flatMap(({ quorlID }) => toolsOf(db, quorlID))
  return (Object.keys(names) as NotificationArea[]).flatMap(area => {
    const { module = 'moments' } = areaInfo(area)
    const isKnown =
      area === 'tool' ? tools.length : membershipsWith(area, ({ products }) => products.includes(module)).length
    const name =
      area === 'tool'
        ? [...new Set(tools.map(tool => translateDefaultNames(texts, tool.name)))].join(', ')
        : names[area]
    return isKnown ? [{ type: areas[area].notificationType, name: wording[module] ?? name }] : []
  })
}
