import type { FastifyInstance } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { invalidateDirectory } from '../../core/org/directory.ts'
import { textsOf } from '../../core/texts.ts'

/**
 * Returns the template that welcomes new users: the one that the hotel has selected, if it still exists. Otherwise the
 * one called "Welcome", in the hotel's language or in English.
 */
export function welcomeTemplate(db: Database, quorlID: number): { ID: number; entryID: number } | undefined {
  const quorl = db.get<{ language: string; chosen: number | null }>(
    "SELECT language, options ->> '$.welcomeTemplate' AS chosen FROM quorls WHERE ID = ?",
    quorlID,
  )
  if (!quorl) return undefined
  return db.get(
    `SELECT ID, entryID FROM templates
     WHERE quorlID = ?1 AND type = 'handover' AND isDraft = 0 AND (ID = ?2 OR title COLLATE NOCASE IN (?3, 'Welcome'))
     ORDER BY ID = ?2 DESC, title = 'Welcome' COLLATE NOCASE, ID LIMIT 1`,
    quorlID,
    quorl.chosen,
    textsOf(quorl.language).t('Welcome', 'welcomeMessage'),
  )
}

/**
 * Runs `change`, and invalidates the directory if the hotel has another welcome template afterwards: apps only offer to
 * welcome new users if there is one.
 */
export function invalidateIfWelcomeChanges<T>(app: FastifyInstance, quorlID: number, change: () => T): T {
  const previous = welcomeTemplate(app.db, quorlID)?.ID
  const result = change()
  if (welcomeTemplate(app.db, quorlID)?.ID !== previous) invalidateDirectory(app, [quorlID])
  return result
}
