import type { FastifyInstance } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { directoryChanged } from '../../core/house/directory.ts'
import { textsOf } from '../../core/texts.ts'

/** What greets newcomers: the template that a quorl has chosen for it, or the one called "Welcome", in its language or in English. */
export function welcomeTemplate(db: Database, quorlID: number): { ID: number; entryID: number } | undefined {
  const quorl = db.get<{ language: string; chosen: number | null }>(
    "SELECT language, options ->> '$.welcomeTemplate' AS chosen FROM quorls WHERE ID = ?",
    quorlID,
  )
  if (!quorl) return undefined
  return db.get(
    `SELECT ID, entryID FROM templates
     WHERE quorlID = ?1 AND type = 'handover' AND isDraft = 0 AND iif(?2, ID = ?2, title COLLATE NOCASE IN (?3, 'Welcome'))
     ORDER BY title = 'Welcome' COLLATE NOCASE, ID LIMIT 1`,
    quorlID,
    quorl.chosen,
    textsOf(quorl.language).t('Welcome', 'welcomeMessage'),
  )
}

/** Whoever registers people is asked about their welcome as soon as there is one. */
export function followWelcome<T>(app: FastifyInstance, quorlID: number, change: () => T): T {
  const former = welcomeTemplate(app.db, quorlID)?.ID
  const done = change()
  if (welcomeTemplate(app.db, quorlID)?.ID !== former) directoryChanged(app, [quorlID])
  return done
}
