import { areas, type NoticeArea } from '../../api/entryTypes.ts'
import type { Database } from './database.ts'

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

/** The kinds that this person's quorls know, in the words of her home. */
export function noticeKinds(db: Database, userID: number): { type: string; name: string }[] {
  const modules = db.all<{ module: string }>(
    `SELECT DISTINCT products.value AS module
     FROM memberships JOIN quorls ON quorls.ID = quorlID, json_each(products) AS products
     WHERE userID = ? AND isActivated != '0'`,
    userID,
  )
  const home = db.get<{ wording: string | null }>(
    "SELECT globals ->> 'wording' AS wording FROM quorls WHERE ID = (SELECT homequorlID FROM users WHERE ID = ?)",
    userID,
  )!
  const wording = JSON.parse(home.wording ?? '{}') as Record<string, string>
  const known = new Set(modules.map(({ module }) => module))
  return Object.entries(names)
    .map(([area, name]) => ({ ...areas[area as NoticeArea], name }))
    .filter(({ module }) => known.has(module))
    .map(({ module, notices, name }) => ({ type: notices, name: wording[module] ?? name }))
}
