import { absenceInfo } from '@/core/people/absenceInfo.ts'
import { people } from '@/core/people/people.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { initSession } from '@/core/session/initSession.ts'
import { user } from '@/core/session/user.ts'
import type { ChangeUserSettingsAnswer, RegisterAnswer, RegisterRequest } from '@api/account/account.ts'
import type { Id } from '@api/common.ts'
import { changeRequest, profileRequest, type ProfileValues, type SaveContext } from './profileValues.ts'

export function saveProfile(values: ProfileValues, before: ProfileValues, context: SaveContext, quorlID?: Id) {
  return ajax('user/changeUserSettings', { quorlID }).post<ChangeUserSettingsAnswer>(
    changeRequest(values, before, context),
  )
}

export function registerPerson(values: ProfileValues, context: SaveContext, sendWelcomeMessage: boolean, quorlID: Id) {
  const { pwd1, pwd2 } = values
  const request: RegisterRequest = { ...profileRequest(values, context), pwd1, pwd2, sendWelcomeMessage }
  return ajax('user/register', { quorlID }).change<RegisterAnswer>(request)
}

/**
 * Updates the changed user in all caches. If it is the signed-in user, also applies new settings such as the language.
 */
export function applyProfileChange({ userChanged }: ChangeUserSettingsAnswer, values: ProfileValues) {
  const changedUser = typeof userChanged === 'object' ? userChanged : undefined
  if (changedUser) {
    user.updateUser(changedUser)
    ajax(`user/${changedUser.ID}.json`).setStored(undefined, { success: true, user: changedUser })
  }
  if (changedUser && people.isUser(changedUser.ID)) {
    const { autoLogout, hideEmail, forceDateForTimeago, startingPage } = values
    user.update({ autoLogout, hideEmail, forceDateForTimeago, startingPage: startingPage ?? undefined })
  }
  void initSession(user.get()!).catch(() => undefined)
  void absenceInfo.refresh()
}
