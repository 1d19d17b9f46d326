import type { ProfileScope } from '@/account/editableProfile.ts'
import type { TagInputItem } from '@/core/people/recipients.ts'
import { onDay, sameDayHere } from '@/core/time/dates.ts'
import { getDateText, toSeconds } from '@/core/time/dateTexts.ts'
import { today } from '@/core/timeZones/today.ts'
import type { ChangeUserSettingsRequest, ProfileAnswer, ProfileRequest } from '@api/account/account.ts'
import type { Id } from '@api/common.ts'
import type { Connected } from './networks.ts'

/** A profile as its form holds it. */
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
  /** The key of a language; empty for that of the quorl. */
  locale: '',
  startingPage: null as string | null,
  forceDateForTimeago: false,
  autoLogout: '-1',
  groups: [] as TagInputItem[],
  connected: {} as Connected,
  isExternal: false,
  locks: [] as string[],
  /** The quorls in which others see the picture. */
  showImage: [] as string[],
  pwd1: '',
  pwd2: '',
  passwordHelp: null,
})
export type ProfileValues = ReturnType<typeof emptyProfile>

/** A birthday is a day, wherever one is: it is stored as midnight UTC, and fields show local time. */
const localDay = (seconds: number | null) => (seconds === null ? null : sameDayHere(seconds, 'UTC'))

const isShown = ({ states }: { states: string }) => states.split(',').includes('showUserImage')
/** Where the person works. */
export const activePlaces = ({ user2quorls }: ProfileAnswer) =>
  user2quorls.filter(({ isActivated }) => ['1', '4'].includes(isActivated))

/** What the server knows of the person. `quorlID` is where the form is open, `timezone` where she is absent. */
export function fromServer(
  answer: ProfileAnswer,
  quorlID: Id,
  timezone?: string,
): Omit<ProfileValues, 'groups' | 'connected' | 'locale'> {
  const { user: profile, absence, autoLogout, hideEmail, forceDateForTimeago, startingPage } = answer
  const states = answer.user2quorls.find(place => String(place.quorlID) === String(quorlID))?.states.split(',') ?? []
  const [absenceStart, absenceEnd] = absence
    ? [absence.startTime, absence.endTime].map(time => sameDayHere(time, timezone))
    : [null, null]
  const isOver = !absenceEnd || absenceEnd < toSeconds(onDay(today()))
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
    showImage: activePlaces(answer)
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
  /** The quorls in which the picture can be shown. */
  places: string[]
  /** Whoever asks may not see the address, and so sends none. */
  isEmailHidden: boolean
  /** Administrators also save locks and other networks. */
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
const placesOf = ({ groups, isExternal, locks }: ProfileValues, { isAdmin, connect }: SaveContext): Places => ({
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
    ...placesOf(values, context),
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

/** What the person who saves may change. */
function ownRequest(values: ProfileValues, context: SaveContext): ChangeUserSettingsRequest {
  const userID = context.userID!
  if (context.scope === 'place') return { userID, ...placesOf(values, context) }
  return {
    ...(context.scope === 'all' ? profileRequest(values, context) : appSettings(values)),
    userID,
    absenceStart: dayText(values.absenceStart),
    absenceEnd: dayText(values.absenceEnd),
    autoLogout: values.autoLogout,
  }
}

/** Only what was touched since the form was opened: somebody else may have changed the rest meanwhile. */
export function changeRequest(
  values: ProfileValues,
  before: ProfileValues,
  context: SaveContext,
): ChangeUserSettingsRequest {
  const { userID, ticket, connect, ...now } = ownRequest(values, context)
  const shown = ownRequest(before, context)
  const former = new Map<string, unknown>(Object.entries(shown))
  const touched = Object.entries(now).filter(
    ([name, value]) => JSON.stringify(value) !== JSON.stringify(former.get(name)),
  )
  const { absenceStart, absenceEnd, chosenGender } = now
  const { groups, isExternal } = shown
  return {
    userID,
    ...Object.fromEntries(touched),
    ...(touched.some(([name]) => name === 'groups' || name === 'isExternal') && { former: { groups, isExternal } }),
    // One end says nothing without the other.
    ...(touched.some(([name]) => name.startsWith('absence')) && { absenceStart, absenceEnd }),
    // The pronoun would follow the gender where nobody has chosen one, and she has just seen which it is.
    ...(touched.some(([name]) => name === 'gender') && { chosenGender }),
    ticket,
    connect,
  }
}
