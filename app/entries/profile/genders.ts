import { lang } from '@/i18n/lang.ts'

export const genders = () => [
  { value: 'female', label: lang.t('Female', 'user') },
  { value: 'male', label: lang.t('Male', 'user') },
  { value: 'diverse', label: lang.t('Non-binary', 'user') },
]

/** Returns the options for a user's pronouns. */
export const chosenGenders = () => [
  { value: 'female', label: lang.t('she / her', 'user') },
  { value: 'male', label: lang.t('he / him', 'user') },
  { value: 'diverse', label: lang.t('they / them', 'user') },
]
