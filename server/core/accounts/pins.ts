import type { Database } from '../data/database.ts'
import { createAttempts, type Wait } from './attempts.ts'
import { hashPassword, passwordMatches } from './passwords.ts'

export const isPin = (pin: string) => /^[0-9]{4,20}$/.test(pin)

/** Less than a password's: the few PINs there are would be through at any cost, and each key press asks. */
const cost = { N: 2 ** 13, r: 8, p: 1 }

export const setPin = async (db: Database, userID: number, pin: string) =>
  db.run('UPDATE users SET pin = ? WHERE ID = ?', await hashPassword(pin, cost), userID)

/** Checks the PINs that unlock the app. It asks at every digit from the fourth on, so the first few may be wrong. */
export function createPinCheck(db: Database, wait: Wait) {
  const attempts = createAttempts({ free: 10, longest: 5000, waiting: 20 }, wait)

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
