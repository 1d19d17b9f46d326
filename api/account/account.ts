import type { Answer, Flag, Id } from '../common.ts'
import type { GroupEntry, UserEntry } from '../house/directory.ts'
import type { AbsenceRecord } from './settings.ts'

/** GET user/{userID}.json. Without `user` the server does not know the person. */
export interface UserAnswer extends Answer {
  user?: UserDetails
}

/** The directory's entry with what only the person's page shows. Hidden fields are left out. */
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

/** GET admin/getSecuritySettings: the rules of the current quorl. */
export interface SecuritySettings extends Answer {
  settings: { settings: PasswordPolicyEntry[] }
}

/** POST admin/getSecuritySettingsForUser: the rules that apply to one person, each as a general one. */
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
  /** Why it was refused, a text of section "user", such as "The old password is incorrect." */
  reason?: string
  /** This session goes on with it. */
  xsrf_token?: string
}

/** POST user/resetPassword */
export interface ResetPasswordRequest {
  userID: Id
  newPWD: string
  reason: string
  /** In which the administrator acts. */
  quorlID: Id
}

export interface ResetPasswordAnswer extends ChangePasswordAnswer {
  /** What the person signs in with. */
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
  /** Digits; an empty one changes nothing. */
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
  /** Empty when it is hidden from whoever asks. */
  email: string
  language: string
  /** Unix seconds at midnight UTC of the day. */
  birthDate: number | null
  startDate: number | null
  /** Not 0 for people who need no group. */
  support?: Flag
  hasImage: boolean
  image: string | null
  lastChange: number
  passwordsDisabled: boolean
}

export interface ImageInfos {
  /** The number of the file, for cropping it and taking it out. */
  index: number
  width: number
  height: number
  mime: string
}

/** GET user/settings.json?userID= */
export interface ProfileAnswer extends Answer {
  user: Profile
  /** Whether whoever asks administers the person's home quorl. */
  isAdmin: boolean
  /** null when no absence is planned. */
  absence: AbsenceRecord | null
  /** Minutes as text; "-1" is never. */
  autoLogout: string
  imageInfos: ImageInfos | null
  user2quorls: { quorlID: Id; isActivated: string; states: string }[]
  hideEmail: boolean
  forceDateForTimeago: boolean
  startingPage: string
}

/** What both the edit and the registration send. */
export interface ProfileRequest {
  givenName: string
  surName: string
  gender: string
  chosenGender: string
  position: string
  department: string
  telefon: string
  /** A catalog id, its key, or '' for the quorl's language. */
  language: string
  /** "DD.MM.YYYY" or '' */
  birthDate: string
  startDate: string
  /** "N/A" leaves the address as it is. */
  email: string
  hideEmail: boolean
  userID?: Id
  /** Of the picture's upload. */
  ticket?: string
  /** By quorl id. */
  showUserImage: Record<string, boolean>
  /** Those of the current quorl. */
  groups: Id[]
  userinfo: []
  forceDateForTimeago: boolean
  startingPage: string | null
  personnelNumber: string
  /** By quorl id. */
  connect?: Record<string, ConnectedGroups>
  /** The areas that are locked; also an empty list makes the person an external one, and null one of the house. */
  isExternal?: string[] | null
}

export interface ConnectedGroups {
  groups: Id[]
  addedGroups: Id[]
  removedGroups?: Id[]
}

/** POST user/changeUserSettings. Fields that are left out stay as they are. */
export interface ChangeUserSettingsRequest extends Partial<ProfileRequest> {
  userID: Id
  /** "DD.MM.YYYY" or '' */
  absenceStart?: string
  absenceEnd?: string
  autoLogout?: string
  /** As the form showed them: what others have changed in these lists since then stays. */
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
  /** What the new person signs in with. */
  login?: string
}

/** GET admin/getConnectForProfile.json: groups of other quorls that an administrator may give to people. */
export interface ConnectForProfile extends Answer {
  /** By quorl id and group id; null or 1 is open, "0" is closed. */
  connectClearances: Record<string, Record<string, '0' | 1 | null>>
  groupsByQuorl: Record<string, Record<string, GroupEntry>>
}

/** GET user/importantSettings.json: what the first-login wizard and the privacy reconfirmation ask for. */
export interface ImportantSettingsInfo extends Answer {
  userID: Id
  language: string
  wordMapping: { stavora: string }
  newUser: boolean
  quorlList: Record<string, ImportantSettingsQuorl>
  homeQuorlId: Id
  /** By quorl id: whose terms of use, and whose privacy agreement, must be accepted. */
  acceptAbb: Record<string, boolean>
  acceptPA: Record<string, boolean>
  email: string
  /** Whether there is a mail server; absent from older ones. */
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
  /** For the reconfirmation: whether it can wait, and until which day (unix seconds). */
  allowSkip: boolean
  skipEnd: number
  quorlLogo: string
  /** Pages that say what is agreed to. */
  termsUrl?: string
  privacyUrl?: string
}

export interface ImportantSettingsQuorl {
  ID: Id
  name: string
  logo: string
  /** "marketingCooperation" marks a cooperation quorl. */
  type: string
  userProfileRestrictions: { lockedProfileFields?: Record<string, Flag> }
}

/** POST user/setImportantSettings */
export interface ImportantSettingsRequest {
  /** Of older phones: nobody writes one. */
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
  /** "wrongOld" is in `error`; any other refusal says in `error_msg` what is wrong. */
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

/** When notifications may arrive. */
export interface PushTimer {
  /** Hours of the day, 0 to 24. */
  start: number
  end: number
  /** 1 is Monday, 7 is Sunday. */
  weekdays: Record<string, boolean>
}

export interface PushType {
  type: string
  /** A text of section "header", or the quorl's own word. */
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
  /** Whether there is a mail server; absent from older ones. */
  sendsMails?: boolean
  eMail: string
  eMailSettings: {
    newsletter: boolean
    htmlFormat: boolean
    /** Unix seconds; only the time of day counts. */
    dailySummary: { active: boolean; time: number }
  }
  /** Each is switched by its key with user/setSingleEmailSetting. */
  singleSettings: EmailSetting[]
}

export interface EmailSetting {
  key: string
  /** A text of section "header", or the quorl's own word. */
  name: string
  active: boolean
}

/** POST user/setOtherEmailSettings */
export interface OtherEmailSettingsRequest {
  /** Of older phones: nobody writes one. */
  subscribeNewsletter?: boolean
  sendNoHTML: boolean
  sendDailySummary: boolean
  dailySummaryTime: number
}
