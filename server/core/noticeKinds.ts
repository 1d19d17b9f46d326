import type { Database } from './database.ts'

/** What people are told about: for each module its kind of notifications and its name, a text of section "header". */
const kinds: Record<string, { type: string; name: string }> = {
  handovers: { type: 'handover', name: 'Handovers' },
  news: { type: 'news', name: 'News' },
  ideas: { type: 'idea', name: 'Ideas' },
  handbook: { type: 'article', name: 'Handbook' },
  tasks2: { type: 'task', name: 'Tasks' },
  calendar2: { type: 'calendar', name: 'Calendar' },
  repairTool: { type: 'repair', name: 'Repairs' },
  guestRequest: { type: 'guest', name: 'Guest requests' },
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
  return Object.entries(kinds)
    .filter(([module]) => known.has(module))
    .map(([module, { type, name }]) => ({ type, name: wording[module] ?? name }))
}
