import { ajax } from '@/core/requests/ajax.ts'
import type { SecuritySettingsForUser } from '@api/account/account.ts'
import type { Id } from '@api/common.ts'
import { passwordPolicy, type PasswordPolicy } from '@api/account/passwordPolicy.ts'
import { shallowRef } from 'vue'

/**
 * Returns the requirements for a user's password, or undefined until they are loaded. If loading fails, the default
 * requirements apply.
 */
export function usePasswordPolicy(userID: Id) {
  const policy = shallowRef<PasswordPolicy>()
  ajax('admin/getSecuritySettingsForUser')
    .post<SecuritySettingsForUser>({ userID })
    .then(
      answer => (policy.value = passwordPolicy.requirementsFor(answer.settings)),
      () => (policy.value = passwordPolicy.requirementsFor()),
    )
  return policy
}
