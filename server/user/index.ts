import type { FastifyInstance } from 'fastify'
import { absence } from './profile/absence.ts'
import { admin } from './admin/index.ts'
import { availableLanguages } from './availableLanguages.ts'
import { changeProfile } from './profile/changeProfile.ts'
import { directory } from './directory.ts'
import { emailSettings } from './emailSettings.ts'
import { error } from './error.ts'
import { feedback } from './feedback.ts'
import { firstSteps } from './firstSteps.ts'
import { identity } from './signIn/identity.ts'
import { listSettings } from './listSettings.ts'
import { login } from './signIn/login.ts'
import { noticeMails } from './mails/index.ts'
import { newPassword } from './signIn/newPassword.ts'
import { options } from './options.ts'
import { passwords } from './signIn/passwords.ts'
import { person } from './profile/person.ts'
import { pin } from './signIn/pin.ts'
import { portrait } from './profile/portrait.ts'
import { profile } from './profile/profile.ts'
import { clients } from './push/clients.ts'
import { pushService } from './pushService.ts'
import { quorl } from './quorl.ts'
import { register } from './profile/register.ts'
import { rightInfo } from './rightInfo.ts'
import { session } from './signIn/session.ts'

const routes = [
  absence,
  admin,
  availableLanguages,
  changeProfile,
  clients,
  directory,
  emailSettings,
  error,
  feedback,
  firstSteps,
  identity,
  listSettings,
  login,
  newPassword,
  noticeMails,
  options,
  passwords,
  person,
  pin,
  portrait,
  profile,
  pushService,
  quorl,
  register,
  rightInfo,
  session,
]

/** Registers the routes for accounts, profiles and settings. */
export function user(app: FastifyInstance) {
  for (const route of routes) app.register(route)
}
