import type { FastifyRequest } from 'fastify'
import { fileSession } from '../../core/accounts/fileTokens.ts'
import type { Session } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { visibleQuorls } from '../../core/house/directory.ts'
import { Refusal } from '../../core/refusal.ts'
import { text } from '../../core/requests/schemas.ts'
import type { AttachmentRow } from './attachments.ts'
import type { Entry, EntryPlace } from '../entry.ts'
import { findEntry } from '../entryKinds.ts'
import { previewOf } from './videoPreview.ts'

/** What proves in a file's address that this person may open it: the file's hash and ID, and her file token. */
export interface FileProof {
  h?: string
  i?: string
  SI?: string
}

export const fileProof = { h: text(100), i: { type: 'string', pattern: '^[0-9]{1,15}$' }, SI: text(100) }

interface Pool extends EntryPlace {
  part: string
}

const poolPlace = (db: Database, poolID: number) =>
  db.get<Pool>('SELECT kind, entryID AS ID, dayID, part FROM attachmentPools WHERE ID = ?', poolID)

/** The entry that a pool belongs to, if this session may read it with these files. */
export function mayOpenPool(db: Database, session: Session, poolID: number): (Entry & { part: string }) | undefined {
  const pool = poolPlace(db, poolID)
  const entry = pool && findEntry(db, pool)
  if (!entry?.mayRead(session.userID) || !visibleQuorls(db, session).open.includes(entry.quorlID)) return undefined
  const { part } = pool!
  return (entry.mayOpenPart?.(session.userID, part) ?? true) ? { ...entry, part } : undefined
}

/** Files go to those who may read their entry. Until a form is saved, only its author sees them. */
export const mayOpenFile = (db: Database, session: Session, { poolID, createrID }: AttachmentRow): boolean =>
  poolID === null ? createrID === session.userID : !!mayOpenPool(db, session, poolID)

/** The record behind a file's address. All reasons to refuse look the same from outside. */
export function provenFile(request: FastifyRequest, name: string, { h, i, SI = '' }: FileProof): AttachmentRow {
  const { db } = request.server
  const session = (request.session ??= fileSession(db, SI, request.ip))
  const file = db.get<AttachmentRow>('SELECT * FROM attachments WHERE ID = ?', Number(i ?? 0))
  // A video's preview has the video's name.
  const isNamed = file?.file === name || (file?.role === 'video' && !!file.file && previewOf(file.file) === name)
  if (!session || !file || !isNamed || file.hash !== h || !mayOpenFile(db, session, file)) {
    throw new Refusal(404, 'This no longer exists.')
  }
  return file
}
