import { rights } from '@/core/org/rights.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { membership } from '@/core/people/membership.ts'
import { user } from '@/core/session/user.ts'
import { lang } from '@/i18n/lang.ts'
import type { FieldOption } from '@/ui/forms/formFields.ts'
import type { ConnectForProfile, PasswordPolicyEntry, ProfileAnswer, SecuritySettings } from '@api/account/account.ts'
import type { Id } from '@api/common.ts'
import type { AvailableLanguages } from '@api/account/session.ts'

export interface LoadedProfile {
  /** Undefined for a new user. */
  answer?: ProfileAnswer
  /** Language code. Empty for the hotel's language. */
  locale: string
  languages: FieldOption<string>[]
  connections: ConnectForProfile
  policies: PasswordPolicyEntry[]
}

async function readAnswer(userID: string): Promise<ProfileAnswer> {
  const answer = await ajax('user/settings.json', { params: { userID } }).get<ProfileAnswer>()
  return answer
}

/** Loads the groups in other hotels that an administrator may assign. */
const loadConnections = (quorlID?: Id) => ajax('admin/getConnectForProfile.json', { quorlID }).get<ConnectForProfile>()

/** Loads the hotel's password rules. After an error, the form uses the default length. The server checks them anyway. */
async function loadPasswordPolicies(quorlID?: Id): Promise<PasswordPolicyEntry[]> {
  const request = ajax('admin/getSecuritySettings', { quorlID }).get<SecuritySettings>()
  const security = await request.catch(() => undefined)
  return security?.settings.settings ?? []
}

/** Loads everything that the profile form needs. For a new user, `quorlID` is the hotel they are registered in. */
export async function loadProfile(userID?: string, quorlID?: Id): Promise<LoadedProfile> {
  const isAdmin = quorlID ? membership.getUserIsAdmin(user.get()!, quorlID) : user.get()?.isAdmin
  const noConnections: ConnectForProfile = { connectClearances: {}, groupsByQuorl: {} }
  const [answer, availableLanguages, connections, policies] = await Promise.all([
    userID ? readAnswer(userID) : undefined,
    ajax('gettext/getAvailableLanguages').get<AvailableLanguages>(),
    isAdmin ? loadConnections(quorlID) : noConnections,
    // Only new users get a password here.
    userID ? [] : loadPasswordPolicies(quorlID),
    rights.ready(),
  ])

  const languages = Object.entries(availableLanguages.languages)
  const userLanguage = languages.find(([, { ID }]) => ID === answer?.user.language)
  const languageOptions = languages.map(([locale, { name }]) => ({ value: locale, label: name }))
  return {
    answer,
    locale: userLanguage?.[0] ?? '',
    languages: [{ value: '', label: lang.t('Default', 'user') }, ...languageOptions],
    connections,
    policies,
  }
}
