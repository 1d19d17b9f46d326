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

/** Loads everything that the profile form needs. For a new user, `quorlID` is the hotel they are registered in. */
export async function loadProfile(userID?: string, quorlID?: Id): Promise<LoadedProfile> {
  const leads = quorlID ? membership.getUserIsAdmin(user.get()!, quorlID) : user.get()?.isAdmin
  const none: ConnectForProfile = { connectClearances: {}, groupsByQuorl: {} }
  const [answer, known, connections, security] = await Promise.all([
    userID ? readAnswer(userID) : undefined,
    ajax('gettext/getAvailableLanguages').get<AvailableLanguages>(),
    leads ? ajax('admin/getConnectForProfile.json', { quorlID }).get<ConnectForProfile>() : none,
    // Without the hotel's password rules, the form uses the default length. The server checks them anyway.
    userID
      ? undefined
      : ajax('admin/getSecuritySettings', { quorlID })
          .get<SecuritySettings>()
          .catch(() => undefined),
    rights.ready(),
  ])
  const languages = Object.entries(known.languages)
  return {
    answer,
    locale: languages.find(([, { ID }]) => ID === answer?.user.language)?.[0] ?? '',
    languages: [
      { value: '', label: lang.t('Default', 'user') },
      ...languages.map(([value, { name }]) => ({ value, label: name })),
    ],
    connections,
    policies: security?.settings.settings ?? [],
  }
}
