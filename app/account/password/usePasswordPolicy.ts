import { ajax } from '@/core/requests/ajax.ts'
import type { SecuritySettingsForUser } from '@api/account/account.ts'
import type { Id } from '@api/common.ts'
import { passwordPolicy, type PasswordPolicy } from '@api/account/passwordPolicy.ts'
import { shallowRef } from 'vue'

/** The rules for this person's password; nothing until they are known. Without an answer the usual length is asked. */
export function usePasswordPolicy(userID: Id) {
  const policy = shallowRef<PasswordPolicy>()
  ajax('admin/getSecuritySettingsForUser')
    .post<SecuritySettingsForUser>({ userID })
    .then(
      answer => (policy.value = passwordPolicy.get(answer.settings)),
      () => (policy.value = passwordPolicy.get()),
    )
  return policy
}
