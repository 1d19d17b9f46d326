/*
 * Builds the two fields from the first password as typed so far, the policy and the old password.
 * Each check returns an error text or false. The list has to be built anew when `pwd1` changes,
 * since the repetition is compared with the value passed in.
 */
import { lang } from '@/i18n/lang.ts'
import type { FormField } from '@/ui/forms/formFields.ts'
import { passwordPolicy, type PasswordPolicy } from '@api/account/passwordPolicy.ts'
import NewPasswordInput from './NewPasswordInput.vue'

export interface NewPassword {
  pwd1: string
  pwd2: string
}

interface Options {
  policy: PasswordPolicy
  /** The current password, if known. */
  old?: string
}

/** Form fields for a new password and its repetition. */
export const newPasswordFields = ({ pwd1 }: NewPassword, { policy, old }: Options): FormField<NewPassword>[] => [
  {
    name: 'pwd1',
    type: 'own',
    component: NewPasswordInput,
    settings: { policy },
    label: lang.t('New password', 'user'),
    required: true,
    // Broken rules are reported first; only a password that meets them all is compared with the
    // old one. Without `old`, that comparison never matches.
    check(password) {
      const violatedRules = passwordPolicy.faults(policy, String(password), lang)
      if (violatedRules.length) return violatedRules.join(' ')
      return password === old && lang.t('The new password must be different from the old one.', 'user')
    },
  },
  {
    name: 'pwd2',
    type: 'password',
    label: lang.t('Confirm new password', 'user'),
    required: true,
    check: password => password !== pwd1 && lang.t('The passwords do not match.', 'user'),
  },
]
