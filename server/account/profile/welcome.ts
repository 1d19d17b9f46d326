import type { Database } from '../../core/data/database.ts'

/** A user who was just registered, and the administrator who registered them. */
export interface Newcomer {
  userID: number
  quorlID: number
  adminID: number
}

type SendWelcome = (db: Database, newcomer: Newcomer) => unknown
let sendWelcome: SendWelcome = () => undefined

/**
 * Injects the function that sends the welcome. Called by `server/registerAreas.ts`, since `posts/` writes the welcome,
 * and `account/` must not import from there.
 */
export const setWelcomeSender = (sender: SendWelcome) => void (sendWelcome = sender)

/** Sends the welcome to a new user. Call this inside a transaction. */
export const welcomeNewcomer: SendWelcome = (db, newcomer) => sendWelcome(db, newcomer)
