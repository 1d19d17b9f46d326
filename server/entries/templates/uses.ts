import type { TemplateKind } from '../../../api/house/trees.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { findTemplate, templateColumns, type TemplateRow } from './records.ts'
import { isUsable } from './rights.ts'

/** To be called when somebody has made an entry from a template. */
export const rememberUse = (db: Database, userID: number, templateID: number) =>
  db.run(
    `INSERT INTO templateUses (templateID, userID, time)
     SELECT ID, ?1, ?3 FROM templates WHERE ID = ?2 AND isDraft = 0 AND ${isUsable}
     ON CONFLICT DO UPDATE SET time = excluded.time`,
    userID,
    templateID,
    unixNow(),
  )

/** An entry remembers the template that it was made from, if its author could have used it. What it said before stays. */
export const templateOf = (db: Database, userID: number, kind: string, wanted?: number, former?: number) =>
  wanted === former || (wanted && findTemplate(db, userID, wanted)?.kind === kind) ? wanted : undefined

const shown = 5

export const lastUsed = (db: Database, userID: number, quorlID: number, types: TemplateKind[]) =>
  db.all<TemplateRow>(
    `SELECT ${templateColumns} FROM templateUses JOIN templates ON templates.ID = templateID
     WHERE templateUses.userID = ?1 AND templates.quorlID = ?2 AND type IN (SELECT value FROM json_each(?3))
       AND ${isUsable}
     ORDER BY time DESC, templateID DESC LIMIT ${shown}`,
    userID,
    quorlID,
    JSON.stringify(types),
  )
