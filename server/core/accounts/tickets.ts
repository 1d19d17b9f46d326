import type { Database } from '../data/database.ts'
import { unixNow } from '../time/time.ts'
import { hashOf } from './secrets.ts'

/** What a ticket can be used for. A ticket is a token that is valid only once. */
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

/** The ID of the ticket's user, if the ticket is still valid. */
export const ticketOwner = (db: Database, purpose: Purpose, secret: string) =>
  db.get<{ userID: number }>(
    'SELECT userID FROM tickets WHERE hash = ? AND purpose = ? AND expires >= ?',
    hashOf(secret),
    purpose,
    unixNow(),
  )?.userID

/** Deletes the ticket. Returns true if it was valid and belonged to this user. */
export const redeemTicket = (db: Database, purpose: Purpose, userID: number, secret: string) =>
  db.run(
    'DELETE FROM tickets WHERE hash = ? AND purpose = ? AND userID = ? AND expires >= ?',
    hashOf(secret),
    purpose,
    userID,
    unixNow(),
  ).changes === 1
