import type { RenameRequest, SortRequest, ZipAnswer, ZipRequest } from '../../../api/entries/attachments.ts'
import type { Answer } from '../../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import type { Session } from '../../core/accounts/sessions.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { requestArchive } from './archives.ts'
import { mayOpenPool } from './fileAccess.ts'
import { readableTitle } from './receiveFiles.ts'

const sorts = ['ID', 'ID_desc', 'natural', 'natural_desc']

/** Routes for the files of saved entries. */
export function attachmentEditRoutes(app: FastifyInstance) {
  const { db } = app

  /** Whether the part of an entry is a comment of this user. The part of comment 12 is "comment/12". */
  const isOwnComment = (part: string, userID: number) =>
    !!db.get(
      "SELECT 1 FROM comments WHERE ID = CAST(substr(?1, 9) AS INTEGER) AND 'comment/' || ID = ?1 AND createrID = ?2",
      part,
      userID,
    )

  /** Throws if the user may not change the files in a pool. */
  function requireEditor(session: Session, poolID: number | null) {
    const { userID } = session
    const entry = poolID ? mayOpenPool(db, session, poolID) : undefined
    if (!entry) throw new HttpError(403, 'You don’t have permission to do this.')
    const mayEditEntry = entry.rights(userID).edit && !entry.isApprovedPart?.(entry.part)
    if (!mayEditEntry && !isOwnComment(entry.part, userID)) {
      throw new HttpError(403, 'You don’t have permission to do this.')
    }
  }

  app.post(
    '/attachements/sort',
    { schema: { body: objectSchema<SortRequest>({ attachementPoolID: idSchema, sort: { enum: sorts } }) } },
    (request): Answer => {
      const { attachementPoolID, sort } = request.body
      requireEditor(sessionOf(request), Number(attachementPoolID))
      db.run('UPDATE attachmentPools SET sort = ? WHERE ID = ?', sort, Number(attachementPoolID))
      return { success: true }
    },
  )

  for (const path of ['/attachements/rename', '/checklist/attachement/rename']) {
    app.post(
      path,
      { schema: { body: objectSchema<RenameRequest>({ attachementID: idSchema, name: stringSchema(200, 1) }) } },
      (request): Answer => {
        const { attachementID } = request.body
        const name = readableTitle(request.body.name)
        const file = db.get<{ poolID: number | null }>(
          'SELECT poolID FROM attachments WHERE ID = ?',
          Number(attachementID),
        )
        if (!file) throw new HttpError(404, 'This no longer exists.')
        requireEditor(sessionOf(request), file.poolID)
        if (!name) throw new HttpError(400, 'Please enter a name')
        db.run('UPDATE attachments SET title = ? WHERE ID = ?', name, Number(attachementID))
        return { success: true }
      },
    )
  }

  app.post(
    '/attachements/zipped',
    {
      schema: { body: objectSchema<ZipRequest>({ attachements: { type: 'array', items: idSchema, maxItems: 1000 } }) },
    },
    (request): ZipAnswer | Answer => {
      const requestID = requestArchive(app, sessionOf(request), request.body.attachements.map(Number))
      return requestID ? { success: true, requestID } : { success: false, error: 'There are no files to download' }
    },
  )
}
