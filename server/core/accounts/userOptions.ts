import type { PushTimer } from '../../../api/account/account.ts'
import type { Database } from '../data/database.ts'

/** What people set for themselves and the server only keeps for them. What is missing was never set. */
export interface UserOptions {
  hideEmail?: boolean
  forceDateForTimeago?: boolean
  /** Minutes; "-1" is never. */
  autoLogout?: string
  /** Addresses that the person opens without being asked, and those whose pages she lets into texts. */
  externalLinkClickAllowedList?: string[]
  iframeEmbedAllowedUrl?: string[]
  /** Whether adding an entry to one of the two lists opens its options. */
  showOptions?: Partial<Record<'watchList' | 'favList', boolean>>
  push?: PushOptions
  email?: EmailOptions
}

export interface PushOptions {
  switch?: boolean
  vibration?: boolean
  sound?: boolean
  iconCounter?: boolean
  timer?: PushTimer
  muteQuorls?: number[]
  /** The kinds of notifications that stay away. */
  off?: string[]
}

export interface EmailOptions {
  newsletter?: boolean
  htmlFormat?: boolean
  dailySummary?: { active: boolean; time: number }
  /** The kinds of notifications that stay away. */
  off?: string[]
}

export const readOptions = (db: Database, userID: number): UserOptions =>
  JSON.parse(db.get<{ options: string }>('SELECT options FROM users WHERE ID = ?', userID)!.options)

/** Changes these options, and leaves the others as they are. */
export const changeOptions = (db: Database, userID: number, changes: UserOptions) =>
  db.run(
    'UPDATE users SET options = ? WHERE ID = ?',
    JSON.stringify({ ...readOptions(db, userID), ...changes }),
    userID,
  )
