import type { FastifyInstance } from 'fastify'
import { createReadStream } from 'node:fs'
import { ownSession } from '../../core/accounts/sessions.ts'
import { Refusal } from '../../core/refusal.ts'
import { addStored, findPool } from '../../entries/files/attachments.ts'
import { openUploads, sessionFiles, takeOut, uploadSession } from '../../entries/files/uploadSessions.ts'
import { storeFile } from '../../entries/files/storedFile.ts'
import { openToChange } from '../../posts/handbook/openArticle.ts'
import { pendingVersion } from '../../posts/handbook/records.ts'
import { partIn } from '../../posts/handbook/rights.ts'
import { articlePlace, partOf, textOf, versionRow } from '../../posts/handbook/rows.ts'
import { writeText } from '../../posts/handbook/writing.ts'
import { contentTypeOf } from './contentType.ts'
import { reportFile } from './reportFile.ts'
import type { RunRow } from './runRow.ts'
import type { ScheduleRow } from './scheduleRow.ts'

/**
 * Creates a new version of the article with this file in place of the previous one. It needs approval like any other.
 */
export async function saveInArticle(
  app: FastifyInstance,
  run: RunRow,
  { createrID, outputObjectID }: ScheduleRow,
  markDone: () => void,
) {
  const { db, settings } = app
  if (!db.get('SELECT 1 FROM articles WHERE ID = ?', outputObjectID)) throw new Refusal(404, 'This no longer exists.')
  const article = openToChange({ server: app, session: ownSession(db, createrID) }, outputObjectID!)
  const title = run.fileTitle!
  const mimeType = contentTypeOf(title)
  const stored = await storeFile(settings.dataDir, createReadStream(reportFile(app, run)), { title, mimeType })

  db.transaction(() => {
    const articleRef = articlePlace(article)
    const shown = pendingVersion(db, article, partIn(db, article, createrID), createrID)
    const version = shown ?? versionRow(db, article.currentID)!
    const ticket = openUploads(db, createrID, findPool(db, articleRef, partOf(version))?.ID ?? null)
    const session = uploadSession(db, ticket, createrID)
    // The report may have had another name at the time of the previous file.
    const titles = db
      .all<{ fileTitle: string }>(
        'SELECT DISTINCT fileTitle FROM reportRuns WHERE scheduleID = ? AND fileTitle IS NOT NULL',
        run.scheduleID,
      )
      .map(({ fileTitle }) => fileTitle)
    const previousFiles = sessionFiles(db, session).filter(file => titles.includes(file.title))
    takeOut(
      db,
      session,
      previousFiles.map(({ ID }) => ID),
    )
    addStored(db, stored, { ticket: session.ticket, title, createrID })
    const { tags, comments } = version
    const text = { title: version.title, tags, comments, text: textOf(db, version) }
    writeText(db, article, text, { userID: createrID, ticket, hash: null }, true)
    markDone()
  })
}
