import type { FastifyInstance } from 'fastify'
import { absence } from './absence.ts'
import { changeProfile } from './changeProfile.ts'
import { emailSettings } from './emailSettings.ts'
import { firstSteps } from './firstSteps.ts'
import { listSettings } from './listSettings.ts'
import { login } from './login.ts'
import { newPassword } from './newPassword.ts'
import { options } from './options.ts'
import { passwords } from './passwords.ts'
import { person } from './person.ts'
import { pin } from './pin.ts'
import { profile } from './profile.ts'
import { register } from './register.ts'
import { rightInfo } from './rightInfo.ts'
import { session } from './session.ts'

const routes = [
  absence,
  changeProfile,
  emailSettings,
  firstSteps,
  listSettings,
  login,
  newPassword,
  options,
  passwords,
  person,
  pin,
  profile,
  register,
  rightInfo,
  session,
]

export function user(app: FastifyInstance) {
  for (const route of routes) app.register(route)
}
