import { randomBytes, scrypt, timingSafeEqual, type ScryptOptions } from 'node:crypto'
import { promisify } from 'node:util'
import { createFairQueue } from '../concurrency/fairQueue.ts'
import type { Database } from '../data/database.ts'
import { unixNow } from '../time/time.ts'
import { endSessionsOf, type Session } from './sessions.ts'

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt)

/**
 * The scrypt parameters, which determine how much time and memory a single guess takes. They are stored with each hash,
 * so they can be raised at any time.
 */
export const defaultHashCost = { N: 2 ** 15, r: 8, p: 3 }

/** Hash one password at a time: Node.js has only four threads for this, and the others are for pictures and files. */
const hashingQueue = createFairQueue(1)

/**
 * Derives a key from a password. The password is normalized (NFKC), since two keyboards can encode the same accented
 * letter differently.
 */
const deriveKey = (password: string, salt: Buffer, cost: typeof defaultHashCost, queueKey?: string) =>
  hashingQueue(() => derive(password.normalize('NFKC'), salt, 32, { ...cost, maxmem: 2 ** 28 }), queueKey)

const formatHash = (cost: typeof defaultHashCost, salt: Buffer, key: Buffer) =>
  [cost.N, cost.r, cost.p, salt.toString('base64url'), key.toString('base64url')].join('$')

export async function hashPassword(password: string, cost = defaultHashCost): Promise<string> {
  const salt = randomBytes(16)
  return formatHash(cost, salt, await deriveKey(password, salt, cost))
}

/**
 * Whether the password belongs to this hash. Checks wait in a fair queue, in which `queueKey` identifies the user. The
 * default is the signed-in user or the IP address.
 */
export async function passwordMatches(password: string, hash: string, queueKey?: string): Promise<boolean> {
  const [N, r, p, salt = '', key = ''] = hash.split('$')
  const cost = { N: Number(N), r: Number(r), p: Number(p) }
  const derived = await deriveKey(password, Buffer.from(salt, 'base64url'), cost, queueKey)
  return timingSafeEqual(derived, Buffer.from(key, 'base64url'))
}

/**
 * Returns a hash that matches no password, but takes as long to check as a real one. So the response time doesn't
 * reveal whether a user exists.
 */
export const dummyHash = () => formatHash(defaultHashCost, Buffer.alloc(16), Buffer.alloc(32))

/**
 * Sets a new password. Signs the user out everywhere except in this session, and revokes password links sent before:
 * someone else may have known the old password.
 */
export function setPassword(db: Database, userID: number, hash: string, currentSession?: Session) {
  db.run('UPDATE users SET password = ?, passwordTime = ?, needsPassword = 0 WHERE ID = ?', hash, unixNow(), userID)
  db.run('DELETE FROM tickets WHERE userID = ?', userID)
  endSessionsOf(db, userID, currentSession)
}
