import { areaInfo, areas, type NoticeArea } from '../../../api/house/entryTypes.ts'
import { inWordsOf } from '../../../api/texts/givenNames.ts'
import type { Database } from '../data/database.ts'
import { textsFor } from '../texts.ts'
import { rightsTable } from './rights.ts'
import { toolsOf } from './tools.ts'

/** What people are told about, by texts of section "header". */
const names: Record<NoticeArea, string> = {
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

/** It takes a right to read these; all others are open to whoever isn't kept out. */
const needRight: NoticeArea[] = ['housekeeping', 'ppm', 'moment']

/** The kinds that this person's quorls know and let her read, in the words of her home. */
export function noticeKinds(db: Database, userID: number): { type: string; name: string }[] {
  const places = db.all<{ quorlID: number; products: string; states: string }>(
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
    places.map(({ quorlID }) => quorlID),
  )
  const placesWith = (area: NoticeArea, has: (place: { quorlID: number; products: string[] }) => boolean) =>
    places.filter(
      ({ quorlID, products, states }) =>
        !states.split(',').includes(areaInfo(area).lock ?? '') &&
        (!needRight.includes(area) || granted[quorlID]?.[area]) &&
        has({ quorlID, products: JSON.parse(products) }),
    )
  const texts = textsFor(db, userID)
  // Hotels give their own tools a name, and have moments without a module in the menu.
  const tools = placesWith('tool', () => true).flatMap(({ quorlID }) => toolsOf(db, quorlID))
  return (Object.keys(names) as NoticeArea[]).flatMap(area => {
    const { module = 'moments' } = areaInfo(area)
    const isKnown =
      area === 'tool' ? tools.length : placesWith(area, ({ products }) => products.includes(module)).length
    const name = area === 'tool' ? [...new Set(tools.map(tool => inWordsOf(texts, tool.name)))].join(', ') : names[area]
    return isKnown ? [{ type: areas[area].notices, name: wording[module] ?? name }] : []
  })
}
