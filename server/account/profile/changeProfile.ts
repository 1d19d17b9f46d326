import type { ChangeUserSettingsAnswer, ChangeUserSettingsRequest, UserDetails } from '../../../api/account/account.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { changeOptions, readOptions } from '../../core/accounts/userOptions.ts'
import type { Database } from '../../core/data/database.ts'
import { directoryQuorls, invalidateUser } from '../../core/org/directory.ts'
import { hiddenFields, quorlOptions, readPerson } from '../../core/org/people.ts'
import { hasRight, isAdmin } from '../../core/org/rights.ts'
import { currentQuorl, requireQuorl, sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema, stringSchema, unused } from '../../core/requests/schemas.ts'
import { absenceErrors, saveAbsence } from './absencePlan.ts'
import { homeOf, isGuestHere, isMember, requireEditing, requireEqualRank } from './profileRights.ts'
import { changeAccount, emailOf } from '../previousEmail.ts'
import {
  setConnectedGroups,
  groupsIn,
  isExternalAtHome,
  setExternal,
  setGroups,
  setInternal,
  showImages,
  mergeList,
} from './memberships.ts'
import { renderPortrait } from './portrait.ts'
import { profileErrors, profileSchema, saveFields } from './profileFields.ts'

const changeSettings = objectSchema<ChangeUserSettingsRequest>(
  { userID: idSchema },
  {
    ...profileSchema,
    userinfo: unused,
    absenceStart: stringSchema(10),
    absenceEnd: stringSchema(10),
    autoLogout: { type: 'string', pattern: '^(-1|[0-9]{1,4})$' },
    former: objectSchema({}, { groups: profileSchema.groups, isExternal: profileSchema.isExternal }),
  },
)

/**
 * Fields of the profile that users may always change for themselves, such as settings and absences. All others need a
 * right.
 */
const ownSettings = new Set([
  'userID',
  'language',
  'startingPage',
  'forceDateForTimeago',
  'autoLogout',
  'absenceStart',
  'absenceEnd',
])

type ChangeRequest = FastifyRequest<{ Body: ChangeUserSettingsRequest }>

export function profileEditRoutes(app: FastifyInstance) {
  app.post('/user/changeUserSettings', { config: { staysOpen: true }, schema: { body: changeSettings } }, changeProfile)
}

async function changeProfile(request: ChangeRequest): Promise<ChangeUserSettingsAnswer> {
  const { server: app, body } = request
  const { db } = app
  if (isGuestHere(request, body.userID)) {
    return db.transaction(() => profileResponse(request, saveMemberships(request)))
  }
  const userID = requireEditing(request, body.userID)
  const isOwnProfile = userID === sessionOf(request).userID
  if (isOwnProfile) requireOwnFields(request)

  const hasAbsence = body.absenceStart !== undefined || body.absenceEnd !== undefined
  const errors = profileErrors(body)
  if (hasAbsence) errors.push(...absenceErrors(db, userID, body))
  if (errors.length) return { success: false, errors }

  const savePortrait = await renderPortrait(request, body.ticket)
  const previousEmail = emailOf(db, userID)
  return changeAccount(app, userID, { isTrusted: !isOwnProfile }, () => {
    const hasChangedFields = saveFields(db, userID, body, closedFields(request, userID))
    if (emailOf(db, userID) !== previousEmail) requireEqualRank(request, userID)
    // Each of these functions saves a part of the profile, and returns whether it has changed anything.
    const changes = [
      hasChangedFields,
      saveOptions(db, userID, body),
      hasAbsence && saveAbsence(db, userID, body),
      showImages(db, userID, body.showUserImage),
      saveMemberships(request),
      savePortrait(userID),
    ]
    return profileResponse(request, changes.includes(true))
  })
}

/** Throws if users may not change these fields of their own profile. */
function requireOwnFields(request: ChangeRequest) {
  if (Object.keys(request.body).every(field => ownSettings.has(field))) return
  const { userID, homequorlID } = sessionOf(request)
  if (!hasRight(request.server.db, userID, homequorlID, 'profile', 'editSelf')) {
    throw new HttpError(403, 'You don’t have permission to do this.')
  }
}

function profileResponse(request: ChangeRequest, isChanged: boolean): ChangeUserSettingsAnswer {
  const userID = Number(request.body.userID)
  if (!isChanged) return { success: true, userChanged: 'no changes' }
  invalidateUser(request.server, userID)
  return { success: true, userChanged: describeChange(request, userID) }
}

/**
 * Returns the changed user for the response. The app merges this record into its own data, so it must include cleared
 * fields.
 */
function describeChange(request: FastifyRequest, userID: number): UserDetails | undefined {
  const { db } = request.server
  const session = sessionOf(request)
  const person = readPerson(db, userID, session.userID, directoryQuorls(db, session).quorlIDs)
  if (!person || userID !== session.userID) return person
  const clearableFields = db.get<{ image: string; language: string }>(
    "SELECT coalesce(image, '') AS image, coalesce(language, '') AS language FROM users WHERE ID = ?",
    userID,
  )
  return { ...person, ...clearableFields }
}

/**
 * Returns the fields that the profile form may not change: those that another system manages, and those that are hidden
 * from the requesting user, and therefore empty in the form.
 */
function closedFields(request: FastifyRequest, userID: number): string[] {
  const { db } = request.server
  const { homequorlID } = db.get<{ homequorlID: number }>('SELECT homequorlID FROM users WHERE ID = ?', userID)!
  const locked = quorlOptions(db, homequorlID).userProfileRestrictions?.lockedProfileFields ?? {}
  return [
    ...Object.keys(locked).filter(field => locked[field]),
    ...hiddenFields(db, { ID: userID, homequorlID }, sessionOf(request).userID),
  ]
}

/** Saves the options in the request. Returns true if anything has changed. */
export function saveOptions(db: Database, userID: number, request: Partial<ChangeUserSettingsRequest>): boolean {
  const previousOptions = readOptions(db, userID)
  const names = ['hideEmail', 'forceDateForTimeago', 'autoLogout'] as const
  const changedNames = names.filter(name => request[name] !== undefined && request[name] !== previousOptions[name])
  if (!changedNames.length) return false
  changeOptions(db, userID, Object.fromEntries(changedNames.map(name => [name, request[name]])))
  return true
}

/**
 * Saves a user's groups, locked areas and connected hotels. Only administrators of the hotel in which the form is open
 * may change them.
 */
function saveMemberships(request: ChangeRequest): boolean {
  const { db } = request.server
  const userID = Number(request.body.userID)
  const adminID = sessionOf(request).userID
  // `isExternal` lists the locked areas of an external user, and is null for internal ones. `former` has the values when
  // the form was opened.
  const { groups, isExternal, connect, former = {} } = request.body
  const quorlID = currentQuorl(request)
  // The form may send these fields for every user: ignore them unless an administrator has sent them.
  const hasMemberships = groups || isExternal !== undefined || connect
  if (!hasMemberships || !isAdmin(db, adminID, quorlID)) return false
  requireQuorl(request, quorlID)

  // Administrators can add users of their own hotel to any other hotel. Users of other hotels can only be added where
  // the administrator manages both hotels.
  const isHomeHotel = homeOf(db, userID) === quorlID
  const connections = Object.entries(connect ?? {}).filter(
    ([connectedID]) => isHomeHotel || isAdmin(db, adminID, Number(connectedID)),
  )
  const worksHere = isMember(db, userID, quorlID)
  const changes: boolean[] = []
  if (worksHere && groups) {
    const latestGroups = mergeList(groups.map(Number), former.groups?.map(Number), groupsIn(db, userID, quorlID))
    changes.push(setGroups(db, userID, quorlID, latestGroups))
  }
  // The home hotel decides whether a user is external, in all hotels. Others can only lock areas of external users.
  if (worksHere && isExternal && (isHomeHotel || isExternalAtHome(db, userID))) {
    changes.push(setExternal(db, userID, quorlID, isExternal, former.isExternal))
  }
  if (isHomeHotel && isExternal === null) changes.push(setInternal(db, userID, quorlID))
  changes.push(setConnectedGroups(db, userID, adminID, quorlID, Object.fromEntries(connections)))
  return changes.includes(true)
}
