import type { ImageInfos, Profile, ProfileAnswer } from '../../../api/account/account.ts'
import type { Id } from '../../../api/common.ts'
import type { AbsenceRecord } from '../../../api/account/settings.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { join } from 'node:path'
import { readOptions } from '../../core/accounts/userOptions.ts'
import { hiddenFields } from '../../core/org/people.ts'
import { isAdmin } from '../../core/org/rights.ts'
import { readPictureMetadata } from '../../core/pictures.ts'
import { sessionOf } from '../../core/org/access.ts'
import { idSchema, objectSchema } from '../../core/requests/schemas.ts'
import { isGuestHere, requireEditing } from './profileRights.ts'
import { portraitIndex } from './portrait.ts'

type ProfileRow = Omit<Profile, 'hasImage' | 'passwordsDisabled'> & {
  ID: number
  homequorlID: number
  startingPage: string | null
  signsOn: number
}

/** Route that returns a user's profile for the profile form. */
export function profileRoutes(app: FastifyInstance) {
  app.get(
    '/user/settings.json',
    { config: { staysOpen: true }, schema: { querystring: objectSchema<{ userID: Id }>({ userID: idSchema }) } },
    async (request): Promise<ProfileAnswer> => readProfile(request, request.query.userID),
  )
}

async function readProfile(request: FastifyRequest, person: Id): Promise<ProfileAnswer> {
  const { db } = request.server
  const viewerID = sessionOf(request).userID
  const userID = isGuestHere(request, person) ? Number(person) : requireEditing(request, person)
  const { homequorlID, startingPage, signsOn, ...row } = db.get<ProfileRow>(
    `SELECT ID, name, givenName, surName, gender, chosenGender, position, department, telefon, personnelNumber,
       coalesce(email, '') AS email, coalesce(language, '') AS language, birthDate, startDate, image, lastChange,
       homequorlID, startingPage, signsOn
     FROM users WHERE ID = ?`,
    userID,
  )!
  // Fields that the viewer may not see are empty in the form.
  const emptyFields = hiddenFields(db, { ID: userID, homequorlID }, viewerID).map(field => [field, ''])
  const { autoLogout = '-1', hideEmail = false, forceDateForTimeago = false } = readOptions(db, userID)
  return {
    success: true,
    user: {
      ...row,
      ...Object.fromEntries(emptyFields),
      hasImage: row.image !== null,
      passwordsDisabled: signsOn === 1,
    },
    isAdmin: isAdmin(db, viewerID, homequorlID),
    absence: db.get<AbsenceRecord>('SELECT startTime, endTime FROM absences WHERE userID = ?', userID) ?? null,
    imageInfos: row.image ? await imageInfos(request, userID, row.image) : null,
    user2quorls: db.all('SELECT quorlID, isActivated, states FROM memberships WHERE userID = ?', userID),
    autoLogout,
    hideEmail,
    forceDateForTimeago,
    startingPage: startingPage ?? '',
  }
}

export async function imageInfos(request: FastifyRequest, userID: number, image: string): Promise<ImageInfos | null> {
  const picture = await readPictureMetadata(join(request.server.settings.dataDir, image)).catch(() => undefined)
  if (!picture) return null
  return { ...picture.autoOrient, mime: `image/${picture.format}`, index: portraitIndex(request, userID) }
}
