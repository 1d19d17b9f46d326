import type {
  ChangePasswordAnswer,
  ChangePasswordRequest,
  CheckPasswordAnswer,
  ResetPasswordAnswer,
  ResetPasswordRequest,
} from '../../../api/account/account.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { passwordFaults } from '../../core/accounts/passwordPolicy.ts'
import { hashPassword, setPassword } from '../../core/accounts/passwords.ts'
import type { Database } from '../../core/data/database.ts'
import { quorlOptions } from '../../core/org/people.ts'
import { isAdmin, isMainAdmin } from '../../core/org/rights.ts'
import { requireQuorl, sessionOf } from '../../core/org/access.ts'
import { runIdempotent } from '../../core/requests/idempotency.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { textsForRequest } from '../../core/texts.ts'
import { ranksBelow, requireEditing, requireEqualRank } from '../profile/profileRights.ts'

const password = stringSchema(200)

/** Whether this is the user's password. Guesses are slowed down like those on the login page. */
export async function isPasswordOf(request: FastifyRequest, userID: number, password: string): Promise<boolean> {
  const { db, signIn } = request.server
  const { address, deviceID } = sessionOf(request)
  const person = db.get<{ login: string }>('SELECT login FROM users WHERE ID = ?', userID)
  return !!person?.login && (await signIn({ name: person.login, password, address, deviceID })) === userID
}

export function passwordRoutes(app: FastifyInstance) {
  app.post(
    '/user/checkPwd.json',
    { config: { staysOpen: true }, schema: { body: objectSchema<{ pwd: string }>({ pwd: password }) } },
    async (request): Promise<CheckPasswordAnswer> => ({
      success: true,
      istrue: await isPasswordOf(request, sessionOf(request).userID, request.body.pwd),
    }),
  )

  app.post(
    '/user/changePassword',
    {
      config: { staysOpen: true },
      schema: { body: objectSchema<ChangePasswordRequest>({ userID: idSchema, oldPWD: password, newPWD: password }) },
    },
    changePassword,
  )

  app.post(
    '/user/resetPassword',
    {
      schema: {
        body: objectSchema<ResetPasswordRequest>({
          userID: idSchema,
          newPWD: password,
          reason: stringSchema(1000, 1),
          quorlID: idSchema,
        }),
      },
    },
    resetPassword,
  )
}

async function changePassword(request: FastifyRequest<{ Body: ChangePasswordRequest }>): Promise<ChangePasswordAnswer> {
  const { db } = request.server
  const { oldPWD, newPWD } = request.body
  const userID = requireEditing(request, request.body.userID)
  if (!(await isPasswordOf(request, userID, oldPWD))) {
    return { success: false, reason: 'The old password is incorrect.' }
  }
  const [error] = passwordFaults(db, userID, newPWD, textsForRequest(request))
  if (error) return { success: false, reason: error }
  const hash = await hashPassword(newPWD)
  return runIdempotent(request, () => {
    setPassword(db, userID, hash, sessionOf(request))
    request.log.warn({ userID, byUserID: sessionOf(request).userID }, 'A password was changed')
    return { success: true }
  })
}

/** Sets a new password for a user who has forgotten theirs. Only for administrators. */
async function resetPassword(request: FastifyRequest<{ Body: ResetPasswordRequest }>): Promise<ResetPasswordAnswer> {
  const { db } = request.server
  const { newPWD, reason } = request.body
  const adminID = sessionOf(request).userID
  const userID = Number(request.body.userID)
  const quorlID = requireQuorl(request, request.body.quorlID)
  if (userID === adminID || !mayReset(db, adminID, quorlID, userID)) {
    throw new HttpError(403, 'You don’t have permission to do this.')
  }
  requireEqualRank(request, userID)
  const errors = passwordFaults(db, userID, newPWD, textsForRequest(request))
  if (errors.length) return { success: false, errors }

  const hash = await hashPassword(newPWD)
  db.transaction(() => {
    setPassword(db, userID, hash)
    // The administrator knows this password, too, so the user has to change it at the next sign-in.
    db.run('UPDATE users SET needsPassword = 1 WHERE ID = ?', userID)
  })
  request.log.warn({ userID, byUserID: adminID, reason }, 'A password was changed')
  const { login } = db.get<{ login: string }>('SELECT login FROM users WHERE ID = ?', userID)!
  return { success: true, login }
}

/** Whether the administrator may reset the user's password. Each hotel defines who may do so. */
function mayReset(db: Database, adminID: number, quorlID: number, userID: number): boolean {
  const person = db.get<{ homequorlID: number; signsOn: number }>(
    'SELECT homequorlID, signsOn FROM users WHERE ID = ?',
    userID,
  )
  if (!person || person.signsOn || ranksBelow(db, adminID, userID, person.homequorlID)) return false
  const rule = quorlOptions(db, quorlID).resetPassword?.value
  if (rule === 'enabled') return isAdmin(db, adminID, person.homequorlID)
  return rule === 'enabledForMainAdmin' && person.homequorlID === quorlID && isMainAdmin(db, adminID, quorlID)
}
