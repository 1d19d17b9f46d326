import type { Answer, Flag, Id } from '../common.ts'
import type { GroupEntry, UserEntry } from '../org/directory.ts'
import type { AbsenceRecord } from './settings.ts'

/** GET user/{userID}.json. `user` is missing if the ID is unknown. */
export interface UserAnswer extends Answer {
  user?: UserDetails
}

/** The directory entry, plus fields that only the profile page shows. Hidden fields are missing. */
export interface UserDetails extends UserEntry {
  email?: string
  telefon?: string
  /** Unix seconds at midnight UTC of the day. */
  birthDate?: number
  startDate?: number
}

/** One rule for new passwords. */
export interface PasswordPolicyEntry {
  /** Applies to everybody; otherwise only to members of `affectedGroups`. */
  generalSettings?: Flag
  affectedGroups?: Id[]
  charCount?: number | string
  atLeastOneCapitalLetter?: Flag
  atLeastOneNumber?: Flag
  atLeastOneSpecialCharacter?: Flag
  expiresAfterDays?: number | string
}

/** GET admin/getSecuritySettings: the password rules of the current hotel. */
export interface SecuritySettings extends Answer {
  settings: { settings: PasswordPolicyEntry[] }
}

/** POST admin/getSecuritySettingsForUser: the rules that apply to one user, all marked as general. */
export interface SecuritySettingsForUser extends Answer {
  settings: PasswordPolicyEntry[]
}

/** POST user/changePassword */
export interface ChangePasswordRequest {
  userID: Id
  oldPWD: string
  newPWD: string
}

export interface ChangePasswordAnswer extends Answer {
  /** Why the new password was rejected: a text of section "user", such as "The old password is incorrect." */
  reason?: string
  /** New token for the current session. */
  xsrf_token?: string
}

/** POST user/resetPassword */
export interface ResetPasswordRequest {
  userID: Id
  newPWD: string
  reason: string
  /** The hotel whose administrator resets the password. */
  quorlID: Id
}

export interface ResetPasswordAnswer extends ChangePasswordAnswer {
  /** The user's login name. */
  login?: string
}

/** POST user/checkPin {pin} */
export interface CheckPinAnswer extends Answer {
  pinCorrect: boolean
}

/** POST user/checkPwd.json {pwd} */
export interface CheckPasswordAnswer extends Answer {
  istrue: boolean
}

/** POST user/changePin. The first-login wizard sends `newPin` only. */
export interface ChangePinRequest {
  userID?: Id
  pwd?: string
  /** Digits. If empty, the PIN stays as it is. */
  newPin: string
}

/** The profile as the form edits it. */
export interface Profile {
  ID: Id
  name: string
  givenName: string
  surName: string
  gender: string
  chosenGender: string | null
  position: string
  department: string
  telefon: string
  personnelNumber: string
  /** Empty if it is hidden from the requesting user. */
  email: string
  language: string
  /** Unix seconds at midnight UTC of the day. */
  birthDate: number | null
  startDate: number | null
  /** Set for users who needn't be in a group. */
  support?: Flag
  hasImage: boolean
  image: string | null
  lastChange: number
  passwordsDisabled: boolean
}

export interface ImageInfos {
  /** ID of the file, used to crop or remove the picture. */
  index: number
  width: number
  height: number
  mime: string
}

/** GET user/settings.json?userID= */
export interface ProfileAnswer extends Answer {
  user: Profile
  /** Whether the requesting user administers the home hotel of this user. */
  isAdmin: boolean
  /** null if no absence is planned. */
  absence: AbsenceRecord | null
  /** Minutes without activity after which the user is signed out; "-1" for never. */
  autoLogout: string
  imageInfos: ImageInfos | null
  user2quorls: { quorlID: Id; isActivated: string; states: string }[]
  hideEmail: boolean
  forceDateForTimeago: boolean
  startingPage: string
}

/** Fields sent by the profile form and by the registration of a new user. */
export interface ProfileRequest {
  givenName: string
  surName: string
  gender: string
  chosenGender: string
  position: string
  department: string
  telefon: string
  /** Catalog ID or key; '' for the language of the hotel. */
  language: string
  /** "DD.MM.YYYY" or '' */
  birthDate: string
  startDate: string
  /** "N/A" keeps the current address. */
  email: string
  hideEmail: boolean
  userID?: Id
  /** Upload ticket of the new profile picture. */
  ticket?: string
  /** Whether other users can see the picture, by hotel ID. */
  showUserImage: Record<string, boolean>
  /** IDs of the user's groups in the current hotel. */
  groups: Id[]
  userinfo: []
  forceDateForTimeago: boolean
  startingPage: string | null
  personnelNumber: string
  /** The user's groups in connected hotels, by hotel ID. */
  connect?: Record<string, ConnectedGroups>
  /** Areas that an external user is locked out of (may be empty); null for internal users. */
  isExternal?: string[] | null
}

export interface ConnectedGroups {
  groups: Id[]
  addedGroups: Id[]
  removedGroups?: Id[]
}

/** POST user/changeUserSettings. Missing fields stay unchanged. */
export interface ChangeUserSettingsRequest extends Partial<ProfileRequest> {
  userID: Id
  /** "DD.MM.YYYY" or '' */
  absenceStart?: string
  absenceEnd?: string
  autoLogout?: string
  /** Groups and locked areas as the form loaded them, so that the server can keep concurrent changes by other users. */
  former?: Pick<Partial<ProfileRequest>, 'groups' | 'isExternal'>
}

export interface ChangeUserSettingsAnswer extends Answer {
  userChanged?: UserDetails | 'no changes'
}

/** POST user/register */
export interface RegisterRequest extends Partial<Omit<ProfileRequest, 'givenName' | 'surName' | 'gender'>> {
  givenName: string
  surName: string
  gender: string
  pwd1: string
  pwd2: string
  sendWelcomeMessage?: boolean
}

export interface RegisterAnswer extends Answer {
  userID?: Id
  /** Login name of the new user. */
  login?: string
}

/** GET admin/getConnectForProfile.json: groups of other hotels that an administrator may add users to. */
export interface ConnectForProfile extends Answer {
  /** By hotel ID and group ID: null or 1 if users may be added, "0" if not. */
  connectClearances: Record<string, Record<string, '0' | 1 | null>>
  groupsByQuorl: Record<string, Record<string, GroupEntry>>
}

/** GET user/importantSettings.json: data for the first-login wizard and for the privacy reconfirmation. */
export interface ImportantSettingsInfo extends Answer {
  userID: Id
  language: string
  wordMapping: { stavora: string }
  newUser: boolean
  quorlList: Record<string, ImportantSettingsQuorl>
  homeQuorlId: Id
  /**
   * By hotel ID: whether the user still has to accept its terms of use (`acceptAbb`) or privacy agreement (`acceptPA`).
   */
  acceptAbb: Record<string, boolean>
  acceptPA: Record<string, boolean>
  email: string
  /** Whether the server can send mail. Older servers omit it. */
  sendsMails?: boolean
  subscribedNewsletter: boolean
  hadNotificationSummary: boolean
  /** "H:mm" */
  notificationSummarize: string
  hasImage: boolean
  image: string | null
  imageInfos: ImageInfos | null
  gender: string
  needNewPWD: boolean
  requireNewPin: boolean
  passwordPolicy: PasswordPolicyEntry[]
  /** Whether the user can postpone confirming their settings, and until when (Unix seconds). */
  allowSkip: boolean
  skipEnd: number
  quorlLogo: string
  /** Web pages with the terms of use and the privacy agreement. */
  termsUrl?: string
  privacyUrl?: string
}

export interface ImportantSettingsQuorl {
  ID: Id
  name: string
  logo: string
  /** "marketingCooperation" if this is a cooperation of hotels. */
  type: string
  userProfileRestrictions: { lockedProfileFields?: Record<string, Flag> }
}

/** POST user/setImportantSettings */
export interface ImportantSettingsRequest {
  /** Only sent by older apps: there is no newsletter. */
  subscribeNewsletter?: boolean
  sendEMailNotification?: boolean
  /** "HH:mm" */
  notificationTime?: string
  oldPwd: string
  pwd1: string
  pwd2: string
  agb: Record<string, boolean>
  acceptpa: Record<string, boolean>
  gender?: string
  chosenGender?: string
  showUserImage?: Record<string, boolean>
  ticket?: string
  email1: string
  email2: string
}

export interface ImportantSettingsAnswer extends Answer {
  xsrf_token?: string
  /**
   * Why the request was rejected, as text for the user. Only a wrong old password is reported as "wrongOld" in `error`
   * instead.
   */
  error_msg?: string
}

/** POST pushService/getPushSettings */
export interface PushSettings extends Answer {
  switch: boolean
  vibration: boolean
  sound: boolean
  iconCounter: boolean
  timer: PushTimer
  muteQuorls: Id[]
  types: PushType[]
}

/** The times at which push notifications may arrive. */
export interface PushTimer {
  /** Hours of the day, 0 to 24. */
  start: number
  end: number
  /** By weekday: "1" is Monday, "7" is Sunday. */
  weekdays: Record<string, boolean>
}

export interface PushType {
  type: string
  /** A text of section "header", or a name that the hotel chose. */
  name: string
  active: boolean
}

/** POST pushService/updatePushSettings */
export interface UpdatePushSettingsRequest {
  /** "switch", "vibration", "sound", "iconCounter", "muteQuorls", "timer" or the `type` of a row. */
  type: string
  /** JSON */
  value: string
}

/** POST pushService/getEmailSettings */
export interface EmailSettings extends Answer {
  /** Whether the server can send mail. Older servers omit it. */
  sendsMails?: boolean
  eMail: string
  eMailSettings: {
    newsletter: boolean
    htmlFormat: boolean
    /** Unix seconds; only the time of day counts. */
    dailySummary: { active: boolean; time: number }
  }
  /**
   * Kinds of emails that the user can switch on and off. user/setSingleEmailSetting changes one of them by its `key`.
   */
  singleSettings: EmailSetting[]
}

export interface EmailSetting {
  key: string
  /** A text of section "header", or a name that the hotel chose. */
  name: string
  active: boolean
}

/** POST user/setOtherEmailSettings */
export interface OtherEmailSettingsRequest {
  /** Only sent by older apps: there is no newsletter. */
  subscribeNewsletter?: boolean
  sendNoHTML: boolean
  sendDailySummary: boolean
  dailySummaryTime: number
}
