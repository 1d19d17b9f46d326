import type { FastifyInstance } from 'fastify'
import { absenceRoutes } from './profile/absence.ts'
import { admin } from './admin/index.ts'
import { languageRoutes } from './availableLanguages.ts'
import { profileEditRoutes } from './profile/changeProfile.ts'
import { directoryRoutes } from './directory.ts'
import { emailSettingRoutes } from './emailSettings.ts'
import { errorReportRoutes } from './error.ts'
import { feedbackRoutes } from './feedback.ts'
import { requiredStepRoutes } from './firstSteps.ts'
import { singleSignOnRoutes } from './signIn/identity.ts'
import { listSettingRoutes } from './listSettings.ts'
import { loginRoutes } from './signIn/login.ts'
import { notificationMails } from './mails/index.ts'
import { newPasswordRoutes } from './signIn/newPassword.ts'
import { userOptionRoutes } from './options.ts'
import { passwordRoutes } from './signIn/passwords.ts'
import { personRoutes } from './profile/person.ts'
import { pinRoutes } from './signIn/pin.ts'
import { portrait } from './profile/portrait.ts'
import { profileRoutes } from './profile/profile.ts'
import { pushClientRoutes } from './push/clients.ts'
import { pushService } from './pushService.ts'
import { quorlRoutes } from './quorl.ts'
import { registrationRoutes } from './profile/register.ts'
import { rightInfoRoutes } from './rightInfo.ts'
import { sessionRoutes } from './signIn/session.ts'

const routes = [
  absenceRoutes,
  admin,
  languageRoutes,
  profileEditRoutes,
  pushClientRoutes,
  directoryRoutes,
  emailSettingRoutes,
  errorReportRoutes,
  feedbackRoutes,
  requiredStepRoutes,
  singleSignOnRoutes,
  listSettingRoutes,
  loginRoutes,
  newPasswordRoutes,
  notificationMails,
  userOptionRoutes,
  passwordRoutes,
  personRoutes,
  pinRoutes,
  portrait,
  profileRoutes,
  pushService,
  quorlRoutes,
  registrationRoutes,
  rightInfoRoutes,
  sessionRoutes,
]

/** Registers the routes for accounts, profiles and settings. */
export function user(app: FastifyInstance) {
  for (const route of routes) app.register(route)
}
