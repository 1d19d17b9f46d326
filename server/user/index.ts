import type { FastifyInstance } from 'fastify'
import { absence } from './absence.ts'
import { admin } from './admin/index.ts'
import { availableLanguages } from './availableLanguages.ts'
import { changeProfile } from './changeProfile.ts'
import { directory } from './directory.ts'
import { emailSettings } from './emailSettings.ts'
import { error } from './error.ts'
import { feedback } from './feedback.ts'
import { firstSteps } from './firstSteps.ts'
import { identity } from './identity.ts'
import { listSettings } from './listSettings.ts'
import { login } from './login.ts'
import { noticeMails } from './mails/index.ts'
import { newPassword } from './newPassword.ts'
import { options } from './options.ts'
import { passwords } from './passwords.ts'
import { person } from './person.ts'
import { pin } from './pin.ts'
import { portrait } from './portrait.ts'
import { profile } from './profile.ts'
import { clients } from './push/clients.ts'
import { pushService } from './pushService.ts'
import { quorl } from './quorl.ts'
import { register } from './register.ts'
import { rightInfo } from './rightInfo.ts'
import { session } from './session.ts'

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

/** People, their accounts and what they work for. */
export function user(app: FastifyInstance) {
  for (const route of routes) app.register(route)
}
