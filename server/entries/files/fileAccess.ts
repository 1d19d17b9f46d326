import type { FastifyRequest } from 'fastify'
import { fileSession } from '../../core/accounts/fileTokens.ts'
import type { Session } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { visibleQuorls } from '../../core/org/directory.ts'
import { HttpError } from '../../core/httpError.ts'
import { stringSchema } from '../../core/requests/schemas.ts'
import type { AttachmentRow } from './attachments.ts'
import type { Entry, EntryRef } from '../entry.ts'
import { findEntry } from '../entryKinds.ts'
import { previewName } from './videoPreview.ts'

/** Credentials in the URL of a file: its hash and ID, and the user's file token. */
export interface FileCredentials {
  h?: string
  i?: string
  SI?: string
}

export const credentialsSchema = {
  h: stringSchema(100),
  i: { type: 'string', pattern: '^[0-9]{1,15}$' },
  SI: stringSchema(100),
}

interface Pool extends EntryRef {
  part: string
}

const poolRef = (db: Database, poolID: number) =>
  db.get<Pool>('SELECT kind, entryID AS ID, dayID, part FROM attachmentPools WHERE ID = ?', poolID)

/** Returns the entry that a file pool belongs to, if the session's user may read the entry and open these files. */
export function mayOpenPool(db: Database, session: Session, poolID: number): (Entry & { part: string }) | undefined {
  const pool = poolRef(db, poolID)
  const entry = pool && findEntry(db, pool)
  if (!entry?.mayRead(session.userID) || !visibleQuorls(db, session).open.includes(entry.quorlID)) return undefined
  const { part } = pool!
  return (entry.mayOpenFilesOf?.(session.userID, part) ?? true) ? { ...entry, part } : undefined
}

/** Whether the user may open a file: those who may read its entry can. Until the form is saved, only its author can. */
export const mayOpenFile = (db: Database, session: Session, { poolID, createrID }: AttachmentRow): boolean =>
  poolID === null ? createrID === session.userID : !!mayOpenPool(db, session, poolID)

/**
 * Returns the record of the file that a URL refers to, or throws if the user may not open it. The error is always the
 * same, so that it doesn't reveal the reason.
 */
export function requireFile(request: FastifyRequest, name: string, { h, i, SI = '' }: FileCredentials): AttachmentRow {
  const { db } = request.server
  const session = (request.session ??= fileSession(db, SI, request.ip))
  const file = db.get<AttachmentRow>('SELECT * FROM attachments WHERE ID = ?', Number(i ?? 0))
  // Also accept the name of a video's preview, which is derived from the name of the video.
  const hasName = file?.file === name || (file?.role === 'video' && !!file.file && previewName(file.file) === name)
  if (!session || !file || !hasName || file.hash !== h || !mayOpenFile(db, session, file)) {
    throw new HttpError(404, 'This no longer exists.')
  }
  return file
}
