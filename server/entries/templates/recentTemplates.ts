import type { TemplateKind } from '../../../api/org/trees.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { findTemplate, templateColumns, type TemplateRow } from './records.ts'
import { isUsableSql } from './rights.ts'

/** Call this when a user has created an entry from a template. */
export const recordTemplateUse = (db: Database, userID: number, templateID: number) =>
  db.run(
    `INSERT INTO templateUses (templateID, userID, time)
     SELECT ID, ?1, ?3 FROM templates WHERE ID = ?2 AND isDraft = 0 AND ${isUsableSql}
     ON CONFLICT DO UPDATE SET time = excluded.time`,
    userID,
    templateID,
    unixNow(),
  )

/**
 * Returns the ID of the template that an entry was created from, if its author may use it. A value that is already
 * stored stays valid.
 */
export function templateOf(db: Database, userID: number, kind: string, requestedID?: number, previousID?: number) {
  if (requestedID === previousID) return requestedID
  const isUsable = requestedID && findTemplate(db, userID, requestedID)?.kind === kind
  return isUsable ? requestedID : undefined
}

const maxShown = 5

export const lastUsed = (db: Database, userID: number, quorlID: number, types: TemplateKind[]) =>
  db.all<TemplateRow>(
    `SELECT ${templateColumns} FROM templateUses JOIN templates ON templates.ID = templateID
     WHERE templateUses.userID = ?1 AND templates.quorlID = ?2 AND type IN (SELECT value FROM json_each(?3))
       AND ${isUsableSql}
     ORDER BY time DESC, templateID DESC LIMIT ${maxShown}`,
    userID,
    quorlID,
    JSON.stringify(types),
  )
