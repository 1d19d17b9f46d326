import type { Database } from '../../core/data/database.ts'

/** Somebody who has just been registered, and who did it. */
export interface Newcomer {
  userID: number
  quorlID: number
  adminID: number
}

type Greet = (db: Database, newcomer: Newcomer) => unknown
let greet: Greet = () => undefined

/** What a newcomer is greeted with lies with the posts, which know of people, but not the other way round. */
export const greetWith = (way: Greet) => void (greet = way)

/** To be called in a transaction. */
export const welcomeInApp: Greet = (db, newcomer) => greet(db, newcomer)
