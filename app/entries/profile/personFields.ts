import { emailFields } from '@/account/emailFields.ts'
import type { ProfileScope } from '@/account/editableProfile.ts'
import { lang } from '@/i18n/lang.ts'
import type { FieldOption, FormSection } from '@/ui/forms/formFields.ts'
import type { SearchApi } from '@/ui/search/searchApi.ts'
import type { PasswordPolicyEntry } from '@api/account/account.ts'
import type { GroupEntry } from '@api/org/directory.ts'
import { chosenGenders, genders } from './genders.ts'
import GroupsInput from './GroupsInput.vue'
import type { OtherHotel } from './otherHotels.ts'
import type { ProfileValues } from './profileValues.ts'
import { suggestGroups } from './suggestGroups.ts'

/** Data that the fields of a profile depend on, besides its values. */
export interface ProfileContext {
  isNew: boolean
  /** Whether to warn that a user with this name exists: they may have been registered before. */
  isNameTaken: (name: string) => boolean
  scope: ProfileScope
  /** Whether this is the user's home hotel. Only there can they be marked as external. */
  isFromHere: boolean
  /** Whether a field is managed by another system, or hidden from the signed-in user. */
  isClosed: (field: string) => boolean
  storedEmail: string
  languages: FieldOption<string>[]
  hasPersonnelNumber: boolean
  /** The groups of this hotel. Undefined if they can't be changed. */
  groups?: { all: GroupEntry[]; api: SearchApi; required: boolean }
  /** Additional text by which groups are suggested. */
  suggestBy: string
  networks: OtherHotel[]
  products: string[]
  /** Whether external users can, or must, be registered here. */
  external: 'never' | 'possible' | 'always'
  /** The hotels in which the user works, and where the picture can be shown. */
  places: FieldOption<string>[]
  policies: PasswordPolicyEntry[]
}

export type Fields = FormSection<ProfileValues>['fields']

/** Returns the text by which the form suggests groups: the user's position and department, and `suggestBy`. */
export const jobText = ({ position, department }: ProfileValues, { suggestBy }: ProfileContext) =>
  [position, department, suggestBy].join(' ')

export function person({ givenName, surName }: ProfileValues, { isClosed, isNameTaken }: ProfileContext): Fields {
  const isTaken = isNameTaken(`${givenName.trim()} ${surName.trim()}`)
  return [
    {
      name: 'givenName',
      type: 'text',
      autocomplete: 'off',
      maxlength: 100,
      label: lang.t('First name', 'user'),
      required: true,
      disable: isClosed('givenName'),
    },
    {
      name: 'surName',
      type: 'text',
      autocomplete: 'off',
      maxlength: 100,
      label: lang.t('Last name', 'user'),
      hint: isTaken ? lang.t('There is already a person with this name.', 'user') : undefined,
      required: true,
      disable: isClosed('surName'),
    },
    {
      name: 'gender',
      type: 'radio',
      label: lang.t('Gender', 'user'),
      options: genders(),
      required: true,
      disable: isClosed('gender'),
    },
    {
      name: 'chosenGender',
      type: 'radio',
      label: lang.t('Pronoun', 'user'),
      options: chosenGenders(),
      required: true,
      disable: isClosed('chosenGender'),
    },
    { name: 'birthDate', type: 'date', label: lang.t('Birthday', 'user'), disable: isClosed('birthDate') },
  ]
}

export const contact = (values: ProfileValues, { isClosed, storedEmail }: ProfileContext): Fields => [
  ...emailFields(values, { stored: storedEmail, disable: isClosed('email') }),
  { name: 'hideEmail', type: 'flag', label: lang.t('Hide the e-mail address from colleagues', 'user') },
  { name: 'telefon', type: 'tel', maxlength: 100, label: lang.t('Phone', 'user'), disable: isClosed('telefon') },
]

export function groupField(values: ProfileValues, context: ProfileContext): Fields {
  const { groups } = context
  if (!groups) return []
  const suggestions = suggestGroups(groups.all, jobText(values, context), values.groups)
  return [
    {
      name: 'groups',
      type: 'own',
      component: GroupsInput,
      settings: { api: groups.api, suggestions },
      label: lang.t('Groups', 'user'),
      required: groups.required,
    },
  ]
}

export const work = (values: ProfileValues, context: ProfileContext): Fields => [
  {
    name: 'position',
    type: 'text',
    maxlength: 200,
    label: lang.t('Position', 'user'),
    disable: context.isClosed('position'),
  },
  {
    name: 'department',
    type: 'text',
    maxlength: 200,
    label: lang.t('Department', 'user'),
    disable: context.isClosed('department'),
  },
  ...groupField(values, context),
  context.hasPersonnelNumber && {
    name: 'personnelNumber',
    type: 'text',
    maxlength: 100,
    label: lang.t('Personnel number', 'user'),
    disable: context.isClosed('personnelNumber'),
  },
  {
    name: 'startDate',
    type: 'date',
    label: lang.t('With us since', 'user'),
    disable: context.isClosed('startDate'),
  },
]
