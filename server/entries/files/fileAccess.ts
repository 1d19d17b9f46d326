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
  const { userID } = session
  const pool = poolRef(db, poolID)
  if (!pool) return undefined
  const entry = findEntry(db, pool)
  if (!entry?.mayRead(userID) || !visibleQuorls(db, session).accessibleIDs.includes(entry.quorlID)) return undefined
  const { part } = pool
  const mayOpenFiles = entry.mayOpenFilesOf?.(userID, part) ?? true
  return mayOpenFiles ? { ...entry, part } : undefined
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
  // Browsers open files without the session header. The file token in the URL replaces it.
  request.session ??= fileSession(db, SI, request.ip)
  const { session } = request
  const file = db.get<AttachmentRow>('SELECT * FROM attachments WHERE ID = ?', Number(i ?? 0))
  const isRequested = file && hasName(file, name) && file.hash === h
  if (!session || !isRequested || !mayOpenFile(db, session, file)) throw new HttpError(404, 'This no longer exists.')
  return file
}

/** Whether this is the name of a file, or that of its preview if it is a video. */
function hasName({ role, file }: AttachmentRow, name: string): boolean {
  if (file === name) return true
  return role === 'video' && file !== null && previewName(file) === name
}
