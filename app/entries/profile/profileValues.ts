import type { ProfileScope } from '@/account/editableProfile.ts'
import type { TagInputItem } from '@/core/people/recipients.ts'
import { dayToDate, localMidnight } from '@/core/time/dates.ts'
import { fixedDateText, toSeconds } from '@/core/time/dateTexts.ts'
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
  const { user: profile, user2quorls: places } = answer
  const gender = profile.gender === 'unknown' ? '' : profile.gender
  // The user's states in this hotel are a list such as "external,noHandbook".
  const place = places.find(({ quorlID: placeID }) => String(placeID) === String(quorlID))
  const states = place?.states.split(',') ?? []
  const hotelsWithPicture = activeHotels(answer).filter(isShown)
  return {
    givenName: profile.givenName,
    surName: profile.surName,
    position: profile.position,
    department: profile.department,
    telefon: profile.telefon,
    personnelNumber: profile.personnelNumber,
    email: profile.email,
    emailConfirm: '',
    gender,
    chosenGender: profile.chosenGender || gender,
    hideEmail: answer.hideEmail,
    forceDateForTimeago: answer.forceDateForTimeago,
    autoLogout: answer.autoLogout,
    startingPage: answer.startingPage || null,
    birthDate: localDay(profile.birthDate),
    startDate: localDay(profile.startDate),
    ...absenceOf(answer, timezone),
    isExternal: states.includes('external'),
    locks: states.filter(state => state.startsWith('no')),
    showImage: hotelsWithPicture.map(hotel => String(hotel.quorlID)),
    pwd1: '',
    pwd2: '',
    passwordHelp: null,
  }
}

/** Returns the user's absence. Both dates are null if there is none, or if it is over. */
function absenceOf({ absence }: ProfileAnswer, timezone?: string) {
  const noAbsence = { absenceStart: null, absenceEnd: null }
  if (!absence) return noAbsence
  const absenceStart = localMidnight(absence.startTime, timezone)
  const absenceEnd = localMidnight(absence.endTime, timezone)
  const isOver = !absenceEnd || absenceEnd < toSeconds(dayToDate(today()))
  return isOver ? noAbsence : { absenceStart, absenceEnd }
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

type AppSettings = Pick<ProfileRequest, 'language' | 'startingPage' | 'forceDateForTimeago'>
const appSettings = ({ locale, startingPage, forceDateForTimeago }: ProfileValues): AppSettings => ({
  language: locale,
  startingPage,
  forceDateForTimeago,
})

type Places = Pick<ProfileRequest, 'groups' | 'isExternal' | 'connect'>
function memberships({ groups, isExternal, locks }: ProfileValues, { isAdmin, connect }: SaveContext): Places {
  const groupIDs = groups.flatMap(({ ID }) => ID ?? [])
  if (!isAdmin) return { groups: groupIDs }
  return { groups: groupIDs, connect, isExternal: isExternal ? locks : null }
}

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
    birthDate: fixedDateText(values.birthDate),
    startDate: fixedDateText(values.startDate),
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
  const fields = context.scope === 'all' ? profileRequest(values, context) : appSettings(values)
  return {
    ...fields,
    userID,
    absenceStart: fixedDateText(values.absenceStart),
    absenceEnd: fixedDateText(values.absenceEnd),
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
  const { userID, ticket, connect, ...fields } = permittedRequest(values, context)
  const previousFields = permittedRequest(before, context)
  const previousValues = new Map<string, unknown>(Object.entries(previousFields))
  const changes = Object.entries(fields).filter(
    ([name, value]) => JSON.stringify(value) !== JSON.stringify(previousValues.get(name)),
  )
  const request: ChangeUserSettingsRequest = { userID, ...Object.fromEntries(changes), ticket, connect }

  const changedNames = changes.map(([name]) => name)
  if (changedNames.includes('groups') || changedNames.includes('isExternal')) {
    const { groups, isExternal } = previousFields
    request.former = { groups, isExternal }
  }
  // The server needs both dates of an absence, even if only one has changed.
  if (changedNames.includes('absenceStart') || changedNames.includes('absenceEnd')) {
    request.absenceStart = fields.absenceStart
    request.absenceEnd = fields.absenceEnd
  }
  // Without a stored pronoun, the server would derive it from the new gender. So send the one that the form shows.
  if (changedNames.includes('gender')) request.chosenGender = fields.chosenGender
  return request
}
