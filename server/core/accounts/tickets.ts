import type { Database } from '../data/database.ts'
import { unixNow } from '../time/time.ts'
import { hashOf } from './secrets.ts'

/** What a ticket is good for, once. */
export type Purpose = 'signOn' | 'newPassword'

export function issueTicket(db: Database, purpose: Purpose, userID: number, secret: string, lifetime: number) {
  db.run('DELETE FROM tickets WHERE expires < ?', unixNow())
  db.run(
    'INSERT OR REPLACE INTO tickets (hash, purpose, userID, createTime, expires) VALUES (?, ?, ?, ?, ?)',
    hashOf(secret),
    purpose,
    userID,
    unixNow(),
    unixNow() + lifetime,
  )
}

/** Whose ticket it is, if it is still good. */
export const ticketOwner = (db: Database, purpose: Purpose, secret: string) =>
  db.get<{ userID: number }>(
    'SELECT userID FROM tickets WHERE hash = ? AND purpose = ? AND expires >= ?',
    hashOf(secret),
    purpose,
    unixNow(),
  )?.userID

/** Uses the ticket up; tells whether it was this person's, and good. */
export const redeemTicket = (db: Database, purpose: Purpose, userID: number, secret: string) =>
  db.run(
    'DELETE FROM tickets WHERE hash = ? AND purpose = ? AND userID = ? AND expires >= ?',
    hashOf(secret),
    purpose,
    userID,
    unixNow(),
  ).changes === 1
