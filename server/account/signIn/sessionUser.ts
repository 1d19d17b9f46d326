import { allAreas, areaInfo } from '../../../api/org/entryTypes.ts'
import type { AppVersions, SessionUser } from '../../../api/account/session.ts'
import type { UserOptions } from '../../core/accounts/userOptions.ts'
import { omitNulls, type Database } from '../../core/data/database.ts'
import { isAdmin, areaAccessSql } from '../../core/org/rights.ts'

/** The latest version of the phone app for each system. Older apps ask the user to update. */
export const appVersions: AppVersions = { android: 62, ios: 62 }

interface Row extends SessionUser {
  homequorlID: number
  hasPin: number
  options: string
  cleansRooms: 0 | 1
}

/** Whether the user has access to the area of this page. */
function mayStartWith(db: Database, userID: number, page: string): boolean {
  const [area] = allAreas.find(([, { module }]) => module === page) ?? ['tool' as const]
  const { lock } = areaInfo(area)
  if (!lock) return true
  return !!db.get(`SELECT 1 FROM quorls WHERE ${areaAccessSql('quorls.ID', '?2')}`, userID, lock)
}

/** Returns the signed-in user in the format that the app stores. */
export function sessionUser(db: Database, userID: number): SessionUser {
  const { hasPin, options, cleansRooms, ...user } = db.get<Row>(
    `SELECT ID, name, givenName, surName, image, lastChange, language, homequorlID, startingPage, role, gender,
       pin IS NOT NULL AS hasPin, options,
       EXISTS (SELECT 1 FROM routineHelpers JOIN routines ON routines.ID = routineID
         WHERE userID = users.ID AND flavour = 'housekeeping') AS cleansRooms
     FROM users WHERE ID = ?`,
    userID,
  )!
  const record = omitNulls(user)
  if (record.startingPage && !mayStartWith(db, userID, record.startingPage)) delete record.startingPage
  const userOptions = JSON.parse(options) as UserOptions
  return {
    ...record,
    hideEmail: userOptions.hideEmail,
    forceDateForTimeago: userOptions.forceDateForTimeago,
    autoLogout: userOptions.autoLogout,
    externalLinkClickAllowedList: userOptions.externalLinkClickAllowedList,
    iframeEmbedAllowedUrl: userOptions.iframeEmbedAllowedUrl,
    iconCounter: userOptions.push?.iconCounter ?? true,
    mobilePinNotSet: !hasPin,
    firstModule: cleansRooms ? 'housekeeping' : undefined,
    isAdmin: isAdmin(db, userID, user.homequorlID),
  }
}
