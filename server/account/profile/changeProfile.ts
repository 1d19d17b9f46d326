import type { ChangeUserSettingsAnswer, ChangeUserSettingsRequest, UserDetails } from '../../../api/account/account.ts'
import type { Id } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { changeOptions, readOptions } from '../../core/accounts/userOptions.ts'
import type { Database } from '../../core/data/database.ts'
import { directoryQuorls, invalidateUser } from '../../core/org/directory.ts'
import { hiddenFields, quorlOptions, readPerson } from '../../core/org/people.ts'
import { hasRight, isAdmin } from '../../core/org/rights.ts'
import { namedQuorl, requireQuorl, sessionOf } from '../../core/org/access.ts'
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

export function profileEditRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/user/changeUserSettings',
    { config: { staysOpen: true }, schema: { body: changeSettings } },
    async (request): Promise<ChangeUserSettingsAnswer> => {
      const { body } = request
      if (isGuestHere(request, body.userID))
        return db.transaction(() => profileResponse(request, saveMemberships(request)))
      const userID = requireEditing(request, body.userID)
      const { userID: ownID, homequorlID } = sessionOf(request)
      const isOwnSetting = userID === ownID && Object.keys(body).every(field => ownSettings.has(field))
      if (userID === ownID && !isOwnSetting && !hasRight(db, ownID, homequorlID, 'profile', 'editSelf')) {
        throw new HttpError(403, 'You are not allowed to do this.')
      }
      const hasAbsence = body.absenceStart !== undefined || body.absenceEnd !== undefined
      const errors = [...profileErrors(body), ...(hasAbsence ? absenceErrors(db, userID, body) : [])]
      if (errors.length) return { success: false, errors }

      const savePortrait = await renderPortrait(request, body.ticket)
      const email = emailOf(db, userID)
      return changeAccount(app, userID, userID === ownID, () => {
        const isOther = saveFields(db, userID, body, closedFields(request, userID))
        if (emailOf(db, userID) !== email) requireEqualRank(request, userID)
        const parts = [
          isOther,
          saveOptions(db, userID, body),
          hasAbsence && saveAbsence(db, userID, body),
          showImages(db, userID, body.showUserImage),
          saveMemberships(request),
          savePortrait(userID),
        ]
        return profileResponse(request, parts.includes(true))
      })
    },
  )
}

type ChangeRequest = FastifyRequest<{ Body: ChangeUserSettingsRequest }>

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
  const person = readPerson(db, userID, session.userID, directoryQuorls(db, session).open)
  if (!person || userID !== session.userID) return person
  const own = db.get<{ image: string; language: string }>(
    "SELECT coalesce(image, '') AS image, coalesce(language, '') AS language FROM users WHERE ID = ?",
    userID,
  )
  return { ...person, ...own }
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

export function saveOptions(
  db: Database,
  userID: number,
  { hideEmail, forceDateForTimeago, autoLogout }: Partial<ChangeUserSettingsRequest>,
): boolean {
  const before = readOptions(db, userID)
  const given = Object.entries({ hideEmail, forceDateForTimeago, autoLogout }).filter(
    ([, value]) => value !== undefined,
  )
  const changes = given.filter(([name, value]) => value !== before[name as keyof typeof before])
  if (changes.length) changeOptions(db, userID, Object.fromEntries(changes))
  return changes.length > 0
}

/**
 * Saves a user's groups, locked areas and connected hotels. Only administrators of the hotel in which the form is open
 * may change them.
 */
function saveMemberships(request: ChangeRequest): boolean {
  const { db } = request.server
  const userID = Number(request.body.userID)
  const ownID = sessionOf(request).userID
  const { groups, isExternal, connect: connections = {}, former: previous = {} } = request.body
  const quorlID = namedQuorl(request)
  // The form may send these fields for every user: ignore them unless an administrator has sent them.
  if (!(groups || isExternal !== undefined || request.body.connect) || !isAdmin(db, ownID, quorlID)) return false
  requireQuorl(request, quorlID)
  // Administrators can add users of their own hotel to any other hotel. Users of other hotels can only be added where
  // the administrator manages both hotels.
  const isFromHere = homeOf(db, userID) === quorlID
  const open = Object.entries(connections).filter(([place]) => isFromHere || isAdmin(db, ownID, Number(place)))
  const isHere = isMember(db, userID, quorlID)
  const latestGroups = (wanted: Id[]) =>
    mergeList(wanted.map(Number), previous.groups?.map(Number), groupsIn(db, userID, quorlID))
  const parts = [
    isHere && !!groups && setGroups(db, userID, quorlID, latestGroups(groups)),
    // A user who is external in their home hotel is external in all hotels.
    isHere &&
      !!isExternal &&
      (isFromHere || isExternalAtHome(db, userID)) &&
      setExternal(db, userID, quorlID, isExternal, previous.isExternal),
    isFromHere && isExternal === null && setInternal(db, userID, quorlID),
    setConnectedGroups(db, userID, ownID, quorlID, Object.fromEntries(open)),
  ]
  return parts.includes(true)
}
