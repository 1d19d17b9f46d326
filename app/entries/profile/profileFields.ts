import { newPasswordFields } from '@/account/password/newPasswordFields.ts'
import { dayToDate } from '@/core/time/dates.ts'
import { agoInWords, getDateTimeText, toSeconds } from '@/core/time/dateTexts.ts'
import { today } from '@/core/timeZones/today.ts'
import { lang } from '@/i18n/lang.ts'
import type { FormEntry, FormSection } from '@/ui/forms/formFields.ts'
import { passwordPolicy } from '@api/account/passwordPolicy.ts'
import { lockOptions, logoutTimes, startPages } from './appOptions.ts'
import LocksInput from './LocksInput.vue'
import OtherHotelsInput from './OtherHotelsInput.vue'
import { jobText, contact, groupField, person, work, type Fields, type ProfileContext } from './personFields.ts'
import type { ProfileValues } from './profileValues.ts'

type Entries = FormEntry<ProfileValues>[]

const absence = ({ absenceStart, absenceEnd }: ProfileValues): Fields => [
  {
    name: 'absenceStart',
    type: 'date',
    isPlanned: true,
    label: lang.t('From', 'calendar'),
    check(start) {
      if (!absenceEnd) return lang.t('Please define an end date.', 'user')
      return start! > absenceEnd && lang.t('The start date must be smaller than the end date.', 'user')
    },
  },
  {
    name: 'absenceEnd',
    type: 'date',
    isPlanned: true,
    label: lang.t('To', 'calendar'),
    check(end) {
      if (!absenceStart) return lang.t('Please define a start date.', 'user')
      return end! < toSeconds(dayToDate(today())) && lang.t('The end date must be in the future.', 'user')
    },
  },
]

const twoHours = 7200

function appSettings({ forceDateForTimeago }: ProfileValues, { languages, isNew }: ProfileContext): Fields {
  const exampleTime = toSeconds(new Date()) - twoHours
  const exampleText = forceDateForTimeago ? getDateTimeText(exampleTime) : agoInWords(exampleTime)
  return [
    { name: 'locale', type: 'choice', label: lang.t('Language', 'user'), options: languages },
    { name: 'startingPage', type: 'choice', label: lang.t('Start page', 'user'), options: startPages() },
    !isNew && {
      name: 'autoLogout',
      type: 'choice',
      label: lang.t('Sign out automatically after', 'user'),
      hint: lang.t('If nobody has used the app for that long.', 'user'),
      options: logoutTimes(),
    },
    {
      name: 'forceDateForTimeago',
      type: 'flag',
      label: lang.t('Always show the exact time', 'user'),
      hint: lang.t('Example: %time', 'user', { '%time': exampleText }),
    },
  ]
}

/** The fields for marking a person as external, and for locking areas of the app for them. */
function externalPerson({ isExternal }: ProfileValues, { external, isFromHere, products }: ProfileContext): Fields {
  // Only the home hotel can change this. Some administrators may only register external people.
  const isFixed = !isFromHere || external === 'always'
  return [
    {
      name: 'isExternal',
      type: 'flag',
      label: lang.t('Works for another company', 'user'),
      disable: isFixed,
    },
    isExternal && {
      name: 'locks',
      type: 'own',
      component: LocksInput,
      settings: { options: lockOptions(products) },
      label: lang.t('Locked areas', 'user'),
      hint: lang.t('Access to different sections of the system can be restricted for external users.', 'user'),
    },
  ]
}

const password = (values: ProfileValues, { policies }: ProfileContext): Fields => {
  const groupIDs = values.groups.flatMap(({ ID }) => ID ?? [])
  const fields = newPasswordFields(values, { policy: passwordPolicy.requirementsFor(policies, groupIDs) })
  return [...fields, { name: 'passwordHelp', type: 'slot', label: '' }]
}

const otherHotelsSection = (values: ProfileValues, context: ProfileContext): FormSection<ProfileValues> => ({
  section: lang.t('Other hotels', 'user'),
  open: false,
  fields: [
    {
      name: 'connected',
      type: 'own',
      component: OtherHotelsInput,
      settings: { networks: context.networks, about: jobText(values, context) },
      label: lang.t('Other hotels', 'user'),
      hint: lang.t('If this person also works in another hotel, choose a group there.', 'user'),
    },
  ],
})

const pictureSection = ({ places }: ProfileContext): FormSection<ProfileValues> => ({
  section: lang.t('Who can see the picture', 'user'),
  open: false,
  fields: [
    {
      name: 'showImage',
      type: 'choices',
      label: lang.t('Colleagues from these hotels', 'user'),
      options: places,
    },
  ],
})

/** The sections about what the user may do in this hotel and in others. */
function hotelSections(values: ProfileValues, context: ProfileContext): Entries {
  const { external, isFromHere, isNew, networks } = context
  const canBeExternal = external !== 'never' && (isFromHere || values.isExternal)
  return [
    canBeExternal && {
      section: lang.t('External person', 'user'),
      fields: externalPerson(values, context),
      open: isNew,
    },
    networks.length > 0 && otherHotelsSection(values, context),
  ]
}

/** The sections that users can edit in their own profile, even if they may not change anything else there. */
function personalSections(values: ProfileValues, context: ProfileContext): Entries {
  const { isNew, scope } = context
  return [
    !isNew && {
      section: lang.t('Absence', 'user'),
      fields: absence(values),
      open: Boolean(values.absenceStart || values.absenceEnd),
    },
    { section: lang.t('Language and app', 'user'), fields: appSettings(values, context), open: scope === 'app' },
  ]
}

/** The fields of the profile form that the signed-in user may edit. */
export function profileFields(values: ProfileValues, context: ProfileContext): Entries {
  const { isNew, scope, places } = context
  if (scope === 'app') return personalSections(values, context)
  if (scope === 'place') {
    const groupFields = groupField(values, context).filter(field => field !== false)
    return [...groupFields, ...hotelSections(values, context)]
  }
  return [
    ...person(values, context),
    { section: lang.t('Job', 'user'), fields: work(values, context), open: isNew },
    isNew && { section: lang.t('Password', 'user'), fields: password(values, context), open: true },
    { section: lang.t('Contact', 'user'), fields: contact(values, context), open: isNew },
    ...personalSections(values, context),
    ...hotelSections(values, context),
    places.length > 1 && pictureSection(context),
  ]
}
