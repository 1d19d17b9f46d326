import type { PushTimer } from '../../../api/account/account.ts'
import type { Database } from '../data/database.ts'

/** Settings of a user, stored as JSON. Options that the user has never changed are missing. */
export interface UserOptions {
  hideEmail?: boolean
  forceDateForTimeago?: boolean
  /** Minutes without activity after which the user is signed out; "-1" means never. */
  autoLogout?: string
  /** Sites that open without a warning, and sites that may be embedded in texts. */
  externalLinkClickAllowedList?: string[]
  iframeEmbedAllowedUrl?: string[]
  /** Whether the dialog for notes, tags and a reminder opens when the user adds an entry to the list. */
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
  /** Kinds of notifications that are switched off. */
  off?: string[]
}

export interface EmailOptions {
  newsletter?: boolean
  htmlFormat?: boolean
  dailySummary?: { active: boolean; time: number }
  /** Kinds of notifications that are switched off. */
  off?: string[]
}

export const readOptions = (db: Database, userID: number): UserOptions =>
  JSON.parse(db.get<{ options: string }>('SELECT options FROM users WHERE ID = ?', userID)!.options)

/** Changes these options of a user, and keeps all others. */
export const changeOptions = (db: Database, userID: number, changes: UserOptions) =>
  db.run(
    'UPDATE users SET options = ? WHERE ID = ?',
    JSON.stringify({ ...readOptions(db, userID), ...changes }),
    userID,
  )
