import { randomBytes, scrypt, timingSafeEqual, type ScryptOptions } from 'node:crypto'
import { promisify } from 'node:util'
import { inTurns } from '../aside/turns.ts'
import type { Database } from '../data/database.ts'
import { unixNow } from '../time/time.ts'
import { endSessionsOf, type Session } from './sessions.ts'

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt)

/** What one guess costs. It is stored beside each hash, and so can be raised at any time. */
export const usualCost = { N: 2 ** 15, r: 8, p: 3 }

/** One of the few threads that Node.js has for such work: the others are for pictures and files. */
const deriving = inTurns(1)

/** Two keyboards can spell the same accent in two ways. */
const deriveKey = (password: string, salt: Buffer, cost: typeof usualCost, who?: string) =>
  deriving(() => derive(password.normalize('NFKC'), salt, 32, { ...cost, maxmem: 2 ** 28 }), who)

const write = (cost: typeof usualCost, salt: Buffer, key: Buffer) =>
  [cost.N, cost.r, cost.p, salt.toString('base64url'), key.toString('base64url')].join('$')

export async function hashPassword(password: string, cost = usualCost): Promise<string> {
  const salt = randomBytes(16)
  return write(cost, salt, await deriveKey(password, salt, cost))
}

/** `who` waits in a line of her own, also before she has signed in. */
export async function passwordMatches(password: string, hash: string, who?: string): Promise<boolean> {
  const [N, r, p, salt = '', key = ''] = hash.split('$')
  const cost = { N: Number(N), r: Number(r), p: Number(p) }
  const derived = await deriveKey(password, Buffer.from(salt, 'base64url'), cost, who)
  return timingSafeEqual(derived, Buffer.from(key, 'base64url'))
}

/** No password matches it, but finding that out takes as long as with a real one. */
export const nobodysHash = () => write(usualCost, Buffer.alloc(16), Buffer.alloc(32))

/**
 * Whoever knew the old password is signed out everywhere, except in the session that sets the new one. Links that were
 * sent for a new one before are no longer good.
 */
export function setPassword(db: Database, userID: number, hash: string, ownSession?: Session) {
  db.run('UPDATE users SET password = ?, passwordTime = ?, needsPassword = 0 WHERE ID = ?', hash, unixNow(), userID)
  db.run('DELETE FROM tickets WHERE userID = ?', userID)
  endSessionsOf(db, userID, ownSession)
}
