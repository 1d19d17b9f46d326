import type {
  ImportantSettingsAnswer,
  ImportantSettingsInfo,
  ImportantSettingsQuorl,
  ImportantSettingsRequest,
} from '../../api/account/account.ts'
import type { Answer } from '../../api/common.ts'
import type { QuorlEntry } from '../../api/org/directory.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { passwordFaults, policiesForUser } from '../core/accounts/passwordPolicy.ts'
import { hashPassword, setPassword } from '../core/accounts/passwords.ts'
import { requiredStep } from '../core/accounts/requiredSteps.ts'
import type { EmailOptions } from '../core/accounts/userOptions.ts'
import type { Database } from '../core/data/database.ts'
import { invalidateUser } from '../core/org/directory.ts'
import { sessionOf } from '../core/org/access.ts'
import { objectSchema, stringSchema, nullableStringSchema } from '../core/requests/schemas.ts'
import { userLanguageSql, textsFor } from '../core/texts.ts'
import { unixNow } from '../core/time/time.ts'
import { readEmailOptions, saveEmailOptions, summaryClock, summaryTime } from './emailOptions.ts'
import { isPasswordOf } from './signIn/passwords.ts'
import { showImages } from './profile/memberships.ts'
import { renderPortrait } from './profile/portrait.ts'
import { imageInfos } from './profile/profile.ts'
import { changeAccount } from './previousEmail.ts'
import { profileErrors, saveFields } from './profile/profileFields.ts'

type SettingsRequest = FastifyRequest<{ Body: ImportantSettingsRequest }>

interface Person {
  language: string
  homequorlID: number
  email: string | null
  image: string | null
  gender: string
  isNew: number
  needsPassword: number
  needsPin: number
  pin: string | null
  /** The name of the app in the user's home hotel. */
  appName: string
}

interface Workplace {
  ID: number
  name: string
  logo: string | null
  options: string
  /** Whether the user still has to accept the terms of this hotel. */
  mustAccept: number
}

const readPerson = (db: Database, userID: number) =>
  db.get<Person>(
    `SELECT ${userLanguageSql} AS language, homequorlID, email, image, gender, isNew,
       needsPassword, needsPin, pin, coalesce(globals ->> '$.wording.stavora', 'stavora') AS appName
     FROM users JOIN quorls ON quorls.ID = homequorlID WHERE users.ID = ?`,
    userID,
  )!

/** Returns the hotels where the user works. */
const readWorkplaces = (db: Database, userID: number) =>
  db.all<Workplace>(
    `SELECT ID, name, logo, options, acceptTime IS NULL AND asksForTerms AS mustAccept
     FROM memberships JOIN quorls ON ID = quorlID WHERE userID = ? AND isActivated != '0' ORDER BY ID`,
    userID,
  )

const flags = { type: 'object', additionalProperties: { type: 'boolean' } }
const flag = { type: 'boolean' }

const importantSettings = objectSchema<ImportantSettingsRequest>(
  {
    agb: flags,
    acceptpa: flags,
    oldPwd: stringSchema(200),
    pwd1: stringSchema(200),
    pwd2: stringSchema(200),
    email1: stringSchema(200),
    email2: stringSchema(200),
  },
  {
    subscribeNewsletter: flag,
    sendEMailNotification: flag,
    notificationTime: stringSchema(20),
    showUserImage: flags,
    gender: stringSchema(20),
    chosenGender: stringSchema(20),
    ticket: nullableStringSchema(200),
  },
)

/**
 * Routes for what users have to complete before they can use the app: terms, password, PIN, and the rest of a new
 * profile.
 */
export function requiredStepRoutes(app: FastifyInstance) {
  app.get('/user/importantSettings.json', { config: { staysOpen: true } }, readImportantSettings)

  app.post(
    '/user/setImportantSettings',
    { config: { staysOpen: true }, schema: { body: importantSettings } },
    saveImportantSettings,
  )

  app.get('/user/reconfirmPrivacy', { config: { staysOpen: true, changes: true } }, (request): Answer => {
    app.db.run(
      'UPDATE memberships SET acceptTime = ? WHERE userID = ? AND acceptTime IS NOT NULL',
      unixNow(),
      sessionOf(request).userID,
    )
    return { success: true }
  })
}

/** Returns what the user has to complete, and the current values of these fields. */
async function readImportantSettings(request: FastifyRequest): Promise<ImportantSettingsInfo> {
  const { db, settings } = request.server
  const { userID } = sessionOf(request)
  const person = readPerson(db, userID)
  const workplaces = readWorkplaces(db, userID)
  const home = workplaces.find(place => place.ID === person.homequorlID)
  const termsToAccept = Object.fromEntries(workplaces.map(place => [place.ID, !!place.mustAccept]))
  const { newsletter, dailySummary } = readEmailOptions(db, userID)
  const { skipEnd } = requiredStep(db, userID)
  return {
    success: true,
    userID,
    language: person.language,
    wordMapping: { stavora: person.appName },
    newUser: !!person.isNew,
    quorlList: Object.fromEntries(workplaces.map(place => [place.ID, describe(place)])),
    homeQuorlId: person.homequorlID,
    acceptAbb: termsToAccept,
    acceptPA: termsToAccept,
    email: person.email ?? '',
    sendsMails: !!settings.smtpUrl,
    subscribedNewsletter: newsletter,
    hadNotificationSummary: dailySummary.active,
    notificationSummarize: summaryClock(db, userID, dailySummary.time),
    hasImage: person.image !== null,
    image: person.image,
    imageInfos: person.image ? await imageInfos(request, userID, person.image) : null,
    gender: person.gender,
    needNewPWD: !!person.needsPassword,
    requireNewPin: !!person.needsPin,
    passwordPolicy: policiesForUser(db, userID),
    allowSkip: unixNow() < skipEnd,
    skipEnd,
    quorlLogo: home?.logo ?? '',
    termsUrl: settings.termsUrl,
    privacyUrl: settings.privacyUrl,
  }
}

async function saveImportantSettings(request: SettingsRequest): Promise<ImportantSettingsAnswer> {
  const { server: app, body } = request
  const { db } = app
  const session = sessionOf(request)
  const { userID } = session
  const person = readPerson(db, userID)
  // A password that nobody asked for means that this is a retry after a lost response. Set the password again if the
  // user has typed another one this time.
  if (body.pwd1 && !person.needsPassword) {
    const isAlreadySet = await isPasswordOf(request, userID, body.pwd1)
    person.needsPassword = isAlreadySet ? 0 : 1
  }
  const error = await findError(request, person)
  if (error) return { success: false, ...error }

  const passwordHash = person.needsPassword ? await hashPassword(body.pwd1) : undefined
  const savePortrait = await renderPortrait(request, body.ticket)
  // If the user has just entered their password, they own the account, and the previous e-mail address needs no warning.
  await changeAccount(app, userID, { isTrusted: !!passwordHash }, () => {
    if (passwordHash) setPassword(db, userID, passwordHash, session)
    acceptTerms(db, userID, body)
    saveFields(db, userID, { gender: body.gender, chosenGender: body.chosenGender, email: body.email1 }, [])
    saveEmailOptions(db, userID, emailOptionsIn(db, userID, body))
    showImages(db, userID, body.showUserImage)
    db.run('UPDATE users SET isNew = 0, needsPin = 0 WHERE ID = ?', userID)
    savePortrait(userID)
    invalidateUser(app, userID)
  })
  if (passwordHash) request.log.warn({ userID, byUserID: userID }, 'A password was changed')
  return { success: true }
}

/** Returns the email settings in the request. Without `newsletter`, that setting stays as it is. */
function emailOptionsIn(db: Database, userID: number, body: ImportantSettingsRequest): EmailOptions {
  const { subscribeNewsletter, sendEMailNotification = false, notificationTime } = body
  const dailySummary = { active: sendEMailNotification, time: summaryTime(db, userID, notificationTime) }
  return subscribeNewsletter === undefined ? { dailySummary } : { dailySummary, newsletter: subscribeNewsletter }
}

function describe({ ID, name, logo, options }: Workplace): ImportantSettingsQuorl {
  const { type = '', userProfileRestrictions = {} } = JSON.parse(options) as Partial<QuorlEntry>
  return { ID, name, logo: logo ?? '', type, userProfileRestrictions }
}

/** Returns the first error in the user's input. The app checks the input before, so users rarely see this error. */
async function findError(
  request: SettingsRequest,
  person: Person,
): Promise<Pick<ImportantSettingsAnswer, 'error' | 'error_msg'> | undefined> {
  const { db } = request.server
  const { userID } = sessionOf(request)
  const { agb, acceptpa, oldPwd, pwd1, pwd2, email1, email2, gender } = request.body
  const home = readWorkplaces(db, userID).find(place => place.ID === person.homequorlID)
  const hasAcceptedTerms = !home?.mustAccept || (agb[home.ID] && acceptpa[home.ID])

  if (!hasAcceptedTerms) return { error_msg: 'Please accept the terms of your hotel.' }
  if (person.needsPin && !person.pin) return { error_msg: 'Please set up a PIN.' }
  // The app only asks for the gender if it is unknown.
  const newGender = person.gender === 'unknown' ? gender : undefined
  const [profileError] = profileErrors({ email: email1, gender: newGender })
  if (profileError) return { error_msg: profileError }
  if (email1 !== email2) return { error_msg: 'The e-mail addresses do not match.' }
  if (!person.needsPassword) return undefined

  if (!(await isPasswordOf(request, userID, oldPwd))) return { error: 'wrongOld' }
  if (pwd1 !== pwd2) return { error_msg: 'The passwords do not match.' }
  if (pwd1 === oldPwd) return { error_msg: 'The new password must be different from the old one.' }
  const [weakness] = passwordFaults(db, userID, pwd1, textsFor(db, userID))
  return weakness ? { error_msg: weakness } : undefined
}

/**
 * Stores which terms the user has accepted. Users who decline the terms of a hotel that isn't their home hotel don't
 * work there.
 */
function acceptTerms(db: Database, userID: number, { agb, acceptpa }: ImportantSettingsRequest) {
  for (const { ID, mustAccept } of readWorkplaces(db, userID)) {
    if (!mustAccept) continue
    const isAccepted = agb[ID] && acceptpa[ID]
    db.run(
      'UPDATE memberships SET acceptTime = ?, isActivated = iif(?, isActivated, ?) WHERE userID = ? AND quorlID = ?',
      isAccepted ? unixNow() : null,
      isAccepted ? 1 : 0,
      '0',
      userID,
      ID,
    )
  }
}
