import type { ProfileScope } from '@/account/editableProfile.ts'
import type { TagInputItem } from '@/core/people/recipients.ts'
import { dayToDate, localMidnight } from '@/core/time/dates.ts'
import { getDateText, toSeconds } from '@/core/time/dateTexts.ts'
import { today } from '@/core/timeZones/today.ts'
import type { ChangeUserSettingsRequest, ProfileAnswer, ProfileRequest } from '@api/account/account.ts'
import type { Id } from '@api/common.ts'
import type { Connected } from './otherHotels.ts'

export const emptyProfile = () => ({
  givenName: '',
  surName: '',
  gender: '',
  chosenGender: '',
  position: '',
  department: '',
  telefon: '',
  personnelNumber: '',
  email: '',
  emailConfirm: '',
  hideEmail: false,
  birthDate: null as number | null,
  startDate: null as number | null,
  absenceStart: null as number | null,
  absenceEnd: null as number | null,
  /** Language code. Empty for the hotel's language. */
  locale: '',
  startingPage: null as string | null,
  forceDateForTimeago: false,
  autoLogout: '-1',
  groups: [] as TagInputItem[],
  connected: {} as Connected,
  isExternal: false,
  locks: [] as string[],
  /** IDs of the hotels in which other users can see the picture. */
  showImage: [] as string[],
  pwd1: '',
  pwd2: '',
  passwordHelp: null,
})
export type ProfileValues = ReturnType<typeof emptyProfile>

/** Dates such as birthdays are stored as midnight UTC, but date fields use local time. */
const localDay = (seconds: number | null) => (seconds === null ? null : localMidnight(seconds, 'UTC'))

const isShown = ({ states }: { states: string }) => states.split(',').includes('showUserImage')
/** The hotels in which the user works. */
export const activeHotels = ({ user2quorls }: ProfileAnswer) =>
  user2quorls.filter(({ isActivated }) => ['1', '4'].includes(isActivated))

/**
 * Converts the server's data to form values. `quorlID` is the hotel in which the form is open, `timezone` that of the
 * user's home hotel.
 */
export function fromServer(
  answer: ProfileAnswer,
  quorlID: Id,
  timezone?: string,
): Omit<ProfileValues, 'groups' | 'connected' | 'locale'> {
  const { user: profile, absence, autoLogout, hideEmail, forceDateForTimeago, startingPage } = answer
  const states = answer.user2quorls.find(place => String(place.quorlID) === String(quorlID))?.states.split(',') ?? []
  const [absenceStart, absenceEnd] = absence
    ? [absence.startTime, absence.endTime].map(time => localMidnight(time, timezone))
    : [null, null]
  const isOver = !absenceEnd || absenceEnd < toSeconds(dayToDate(today()))
  const gender = profile.gender === 'unknown' ? '' : profile.gender
  const { givenName, surName, position, department, telefon, personnelNumber, email } = profile
  return {
    givenName,
    surName,
    position,
    department,
    telefon,
    personnelNumber,
    email,
    emailConfirm: '',
    gender,
    chosenGender: profile.chosenGender || gender,
    hideEmail,
    forceDateForTimeago,
    autoLogout,
    startingPage: startingPage || null,
    birthDate: localDay(profile.birthDate),
    startDate: localDay(profile.startDate),
    absenceStart: isOver ? null : absenceStart!,
    absenceEnd: isOver ? null : absenceEnd,
    isExternal: states.includes('external'),
    locks: states.filter(state => state.startsWith('no')),
    showImage: activeHotels(answer)
      .filter(isShown)
      .map(place => String(place.quorlID)),
    pwd1: '',
    pwd2: '',
    passwordHelp: null,
  }
}

export interface SaveContext {
  scope: ProfileScope
  userID?: Id
  ticket?: string
  /** The hotels in which the picture can be shown. */
  places: string[]
  /** Whether the email address is hidden from the signed-in user. Then it isn't sent when the form is saved, either. */
  isEmailHidden: boolean
  /**
   * Whether the signed-in user is an administrator. Only administrators can save locked modules, and groups in other
   * hotels.
   */
  isAdmin: boolean
  connect?: ProfileRequest['connect']
}

const dayText = (seconds: number | null) => getDateText(seconds, '', true)

type AppSettings = Pick<ProfileRequest, 'language' | 'startingPage' | 'forceDateForTimeago'>
const appSettings = ({ locale, startingPage, forceDateForTimeago }: ProfileValues): AppSettings => ({
  language: locale,
  startingPage,
  forceDateForTimeago,
})

type Places = Pick<ProfileRequest, 'groups' | 'isExternal' | 'connect'>
const memberships = ({ groups, isExternal, locks }: ProfileValues, { isAdmin, connect }: SaveContext): Places => ({
  groups: groups.flatMap(({ ID }) => ID ?? []),
  ...(isAdmin && { connect }),
  ...(isAdmin && { isExternal: isExternal ? locks : null }),
})

export function profileRequest(values: ProfileValues, context: SaveContext): ProfileRequest {
  const { givenName, surName, gender, chosenGender, position, department, telefon, personnelNumber } = values
  return {
    givenName,
    surName,
    gender,
    chosenGender,
    position,
    department,
    telefon,
    personnelNumber,
    ...appSettings(values),
    ...memberships(values, context),
    birthDate: dayText(values.birthDate),
    startDate: dayText(values.startDate),
    email: context.isEmailHidden ? 'N/A' : values.email.trim(),
    hideEmail: values.hideEmail,
    userID: context.userID,
    ticket: context.ticket,
    showUserImage: Object.fromEntries(context.places.map(id => [id, values.showImage.includes(id)])),
    userinfo: [],
  }
}

/** Converts the form values to a request. It contains only the fields that the signed-in user may change. */
function permittedRequest(values: ProfileValues, context: SaveContext): ChangeUserSettingsRequest {
  const userID = context.userID!
  if (context.scope === 'place') return { userID, ...memberships(values, context) }
  return {
    ...(context.scope === 'all' ? profileRequest(values, context) : appSettings(values)),
    userID,
    absenceStart: dayText(values.absenceStart),
    absenceEnd: dayText(values.absenceEnd),
    autoLogout: values.autoLogout,
  }
}

/**
 * Returns only the fields that were changed in the form, so that saving doesn't overwrite what other users have changed
 * meanwhile.
 */
export function changeRequest(
  values: ProfileValues,
  before: ProfileValues,
  context: SaveContext,
): ChangeUserSettingsRequest {
  const { userID, ticket, connect, ...now } = permittedRequest(values, context)
  const shown = permittedRequest(before, context)
  const previousFields = new Map<string, unknown>(Object.entries(shown))
  const changed = Object.entries(now).filter(
    ([name, value]) => JSON.stringify(value) !== JSON.stringify(previousFields.get(name)),
  )
  const { absenceStart, absenceEnd, chosenGender } = now
  const { groups, isExternal } = shown
  return {
    userID,
    ...Object.fromEntries(changed),
    ...(changed.some(([name]) => name === 'groups' || name === 'isExternal') && { former: { groups, isExternal } }),
    // The server needs both dates of an absence, even if only one has changed.
    ...(changed.some(([name]) => name.startsWith('absence')) && { absenceStart, absenceEnd }),
    // Without a stored pronoun, the server would derive it from the new gender. So send the one that the form shows.
    ...(changed.some(([name]) => name === 'gender') && { chosenGender }),
    ticket,
    connect,
  }
}
