import { emailFields } from '@/account/emailFields.ts'
import { newPasswordFields } from '@/account/password/newPasswordFields.ts'
import { newPinFields } from '@/account/pin/newPinFields.ts'
import { toSeconds } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import type { FormEntry } from '@/ui/forms/formFields.ts'
import type { ImportantSettingsInfo } from '@api/account/account.ts'
import { passwordPolicy } from '@api/account/passwordPolicy.ts'
import { chosenGenders, genders } from '../profile/genders.ts'
import type { Step } from './steps.ts'

/** Initial form values of the steps that a user has to complete after signing in. */
export const initialAnswers = (info: ImportantSettingsInfo) => ({
  /** Whether the terms or the agreement of the current step were accepted. */
  accepted: false,
  gender: info.gender === 'unknown' ? '' : info.gender,
  chosenGender: info.gender === 'unknown' ? '' : info.gender,
  new1: '',
  new2: '',
  old: '',
  pwd1: '',
  pwd2: '',
  email: info.email,
  emailConfirm: '',
  hadNotificationSummary: info.hadNotificationSummary,
  notificationSummarize: todayAt(info.notificationSummarize) as number | null,
})
export type Answers = ReturnType<typeof initialAnswers>

function todayAt(clock: string): number {
  const [hours = 8, minutes = 0] = clock.split(':').map(Number)
  return toSeconds(new Date(new Date().setHours(hours, minutes, 0, 0)))
}

/** Returns the form fields of a required step. */
export function stepFields(
  { kind, quorlID }: Step,
  values: Answers,
  { email, quorlList, homeQuorlId, passwordPolicy: policies, sendsMails = false }: ImportantSettingsInfo,
  isDeclined = false,
): FormEntry<Answers>[] {
  const name = { '%name': quorlList[quorlID ?? homeQuorlId]?.name ?? '' }
  const accepted = (label: string): FormEntry<Answers>[] => [
    { name: 'accepted', type: 'flag', label, required: !isDeclined },
  ]
  switch (kind) {
    case 'abb':
      return accepted(lang.t('I accept the terms of use of %name.', 'user', name))
    case 'pa':
      return accepted(lang.t('I agree that %name handles my data as described in the privacy policy.', 'user', name))
    case 'gender':
      return [
        { name: 'gender', type: 'radio', label: lang.t('Gender', 'user'), options: genders(), required: true },
        values.gender !== '' && {
          name: 'chosenGender',
          type: 'radio',
          label: lang.t('Pronoun', 'user'),
          options: chosenGenders(),
          required: true,
        },
      ]
    case 'newPin':
      return newPinFields(values)
    case 'emailSettings':
      return [
        ...emailFields(values, {
          stored: email,
          required: values.hadNotificationSummary,
        }),
        sendsMails && {
          name: 'hadNotificationSummary',
          type: 'flag',
          label: lang.t('One e-mail a day with everything new', 'user'),
        },
        sendsMails &&
          values.hadNotificationSummary && {
            name: 'notificationSummarize',
            type: 'time',
            label: lang.t('Time of day', 'user'),
            required: true,
          },
      ]
    case 'newPwd':
      return [
        {
          name: 'old',
          type: 'password',
          autocomplete: 'current-password',
          label: lang.t('Old password', 'user'),
          required: true,
          reasons: { wrongOld: lang.t('The old password is incorrect.', 'user') },
        },
        ...newPasswordFields(values, { policy: passwordPolicy.requirementsFor(policies), old: values.old }),
      ]
    default:
      return []
  }
}
