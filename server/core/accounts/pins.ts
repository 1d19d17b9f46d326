import type { Database } from '../data/database.ts'
import { createAttempts, type Wait } from './attempts.ts'
import { hashPassword, passwordMatches } from './passwords.ts'

export const isPin = (pin: string) => /^[0-9]{4,20}$/.test(pin)

/**
 * PINs are hashed with less effort than passwords: there are so few PINs that no effort would stop a brute-force
 * attack, and the app checks the PIN at each key press.
 */
const cost = { N: 2 ** 13, r: 8, p: 1 }

export const setPin = async (db: Database, userID: number, pin: string) =>
  db.run('UPDATE users SET pin = ? WHERE ID = ?', await hashPassword(pin, cost), userID)

/**
 * Checks the PIN that unlocks the app. The app sends it after every digit from the fourth on, so the first failures
 * cause no delay.
 */
export function createPinCheck(db: Database, wait: Wait) {
  const attempts = createAttempts({ freeFailures: 10, maxDelayMs: 5000, maxQueued: 20 }, wait)

  return async function checkPin(userID: number, pin: string): Promise<boolean> {
    const hash = db.get<{ pin: string | null }>('SELECT pin FROM users WHERE ID = ?', userID)?.pin
    if (!hash || !isPin(pin)) return false
    const source = String(userID)
    const matches = await attempts.attempt(source, () => passwordMatches(pin, hash))
    if (matches) attempts.forget(source)
    return matches
  }
}

export type PinCheck = ReturnType<typeof createPinCheck>
