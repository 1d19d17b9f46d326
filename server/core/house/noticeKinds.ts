import { areaInfo, areas, type NoticeArea } from '../../../api/entryTypes.ts'
import type { Database } from '../data/database.ts'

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
}

/** The kinds that this person's quorls know and let her read, in the words of her home. */
export function noticeKinds(db: Database, userID: number): { type: string; name: string }[] {
  const modules = db.all<{ module: string; states: string }>(
    `SELECT DISTINCT products.value AS module, states
     FROM memberships JOIN quorls ON quorls.ID = quorlID, json_each(products) AS products
     WHERE userID = ? AND isActivated != '0'`,
    userID,
  )
  const home = db.get<{ wording: string | null }>(
    "SELECT globals ->> 'wording' AS wording FROM quorls WHERE ID = (SELECT homequorlID FROM users WHERE ID = ?)",
    userID,
  )!
  const wording = JSON.parse(home.wording ?? '{}') as Record<string, string>
  const isKnown = (area: NoticeArea) =>
    modules.some(one => one.module === areas[area].module && !one.states.split(',').includes(areaInfo(area).lock ?? ''))
  return (Object.keys(names) as NoticeArea[])
    .filter(isKnown)
    .map(area => ({ type: areas[area].notices, name: wording[areas[area].module] ?? names[area] }))
}
