import type { AppVersions, SessionUser } from '../../api/session.ts'
import { known, type Database } from '../core/database.ts'
import { isAdmin } from '../core/rights.ts'

/** The newest app for each system; older ones ask to be updated. */
export const appVersions: AppVersions = { android: 62, ios: 62 }

/** The signed-in person, as the app keeps her. */
export function sessionUser(db: Database, userID: number): SessionUser {
  const user = db.get<SessionUser & { homequorlID: number }>(
    `SELECT ID, name, givenName, surName, image, lastChange, language, homequorlID, startingPage, role
     FROM users WHERE ID = ?`,
    userID,
  )!
  return { ...known(user), isAdmin: isAdmin(db, userID, user.homequorlID) }
}
