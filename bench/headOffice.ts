import { createSession, xsrfToken } from '../server/core/accounts/sessions.ts'
import { openDatabase } from '../server/core/data/database.ts'
import { migrations } from '../server/schema.ts'
import { join } from 'node:path'

/** Creates a session for the head office, whose real sign-in has steps that don't matter here. */
export function sessionOfHeadOffice(folder: string) {
  const db = openDatabase(join(folder, 'hotel.sqlite'), migrations)
  const { ID } = db.get<{ ID: number }>("SELECT ID FROM users WHERE login = 'headoffice'")!
  const sessionID = createSession(db, ID, { deviceID: '', appOS: '', webAppVersion: '' })
  db.close()
  return { 'X-Si': sessionID, 'X-XSRF-TOKEN': xsrfToken(sessionID) }
}
