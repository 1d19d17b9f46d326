import type { FastifyInstance } from 'fastify'
import { createReadStream } from 'node:fs'
import { backgroundSession } from '../../core/accounts/sessions.ts'
import { HttpError } from '../../core/httpError.ts'
import { addStored, findPool } from '../../entries/files/attachments.ts'
import {
  createUploadSession,
  sessionFiles,
  removeFromForm,
  requireUploadSession,
} from '../../entries/files/uploadSessions.ts'
import { storeFile } from '../../entries/files/storedFile.ts'
import { requireEditableArticle } from '../../posts/handbook/openArticle.ts'
import { pendingVersion } from '../../posts/handbook/records.ts'
import { relationTo } from '../../posts/handbook/rights.ts'
import { articleRef, partOf, textOf, versionRow } from '../../posts/handbook/rows.ts'
import { saveText } from '../../posts/handbook/saveText.ts'
import { contentTypeOf } from './contentType.ts'
import { reportFile } from './reportFile.ts'
import type { RunRow } from './runRow.ts'
import type { ScheduleRow } from './scheduleRow.ts'

/**
 * Creates a new version of the article with this file in place of the previous one. The version needs approval like any
 * other.
 */
export async function saveInArticle(
  app: FastifyInstance,
  run: RunRow,
  { createrID, outputObjectID }: ScheduleRow,
  markDone: () => void,
) {
  const { db, settings } = app
  if (!db.get('SELECT 1 FROM articles WHERE ID = ?', outputObjectID)) throw new HttpError(404, 'This no longer exists.')
  const article = requireEditableArticle({ server: app, session: backgroundSession(db, createrID) }, outputObjectID!)
  const title = run.fileTitle!
  const mimeType = contentTypeOf(title)
  const stored = await storeFile(settings.dataDir, createReadStream(reportFile(app, run)), { title, mimeType })

  db.transaction(() => {
    const pending = pendingVersion(db, article, relationTo(db, article, createrID), createrID)
    const version = pending ?? versionRow(db, article.currentID)!
    const pool = findPool(db, articleRef(article), partOf(version))
    const ticket = createUploadSession(db, createrID, pool?.ID ?? null)
    const session = requireUploadSession(db, ticket, createrID)
    // The report may have had another name at the time of the previous file.
    const previousRuns = db.all<{ fileTitle: string }>(
      'SELECT DISTINCT fileTitle FROM reportRuns WHERE scheduleID = ? AND fileTitle IS NOT NULL',
      run.scheduleID,
    )
    const previousTitles = previousRuns.map(({ fileTitle }) => fileTitle)
    const previousFiles = sessionFiles(db, session).filter(file => previousTitles.includes(file.title))
    const previousFileIDs = previousFiles.map(({ ID }) => ID)
    removeFromForm(db, session, previousFileIDs)
    addStored(db, stored, { ticket: session.ticket, title, createrID })
    const { tags, comments } = version
    const text = { title: version.title, tags, comments, text: textOf(db, version) }
    saveText(db, article, text, { userID: createrID, ticket, hash: null }, { getsNewNumber: true })
    markDone()
  })
}
