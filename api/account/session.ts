import type { Answer, AppOS, AppType, Id } from '../common.ts'

/** The logged-in user. Fields that are not named here stay in the record unchanged. */
export interface SessionUser {
  ID: Id
  name: string
  givenName?: string
  surName?: string
  image?: string
  lastChange?: number
  /** Catalog id, such as "de_DE.utf8.stavora". */
  language?: string
  homequorlID: Id
  /** "home" or the key of an area. */
  startingPage?: string
  /** What she mostly works with: it stands at the top of her menu. */
  firstModule?: 'housekeeping'
  /** "external" for people from outside. */
  role?: string
  isAdmin?: boolean
  mobilePinNotSet?: boolean
  autoLogout?: string
  hideEmail?: boolean
  forceDateForTimeago?: boolean
  iconCounter?: boolean
  /** Addresses that open without a warning. */
  externalLinkClickAllowedList?: string[]
  /** Origins whose pages show in texts. */
  iframeEmbedAllowedUrl?: string[]
  /** Opens files, and nothing else; travels as "SI" in their addresses. */
  fileToken?: string
  [field: string]: unknown
}

/** POST user/loginName */
export interface LoginNameRequest {
  name: string
  appType?: AppType | ''
  appOS?: AppOS | ''
  appVersion?: number
}

export interface LoginNameAnswer {
  /** Empty when the name can log in. */
  error?: string
  loginType?: 'password' | 'singleSignOn'
  /** "saml", "oauth" or another kind, in any letter case. */
  authType?: string
  loginRedirect?: string
  partnerCI?: PartnerCI
}

export interface PartnerCI {
  forgottenPWUrl?: string
}

/** POST user/json-login */
export interface LoginRequest {
  username: string
  /** null for a single sign-on. */
  password: string | null
  appToken?: string
  appType?: AppType | ''
  version?: number
  appOS?: AppOS | ''
  webAppVersion?: string
  manufacturer?: string
  model?: string
  deviceID?: string
  browser?: string
  browserVersion?: string
}

export interface AppVersions {
  android: number
  ios: number
  forceUpdate?: string | number | boolean
}

export type RequiredStep = 'acceptionRequired' | 'reconfirmPrivacy' | 'requireNewPin'

/** Answer of user/json-login and of POST user/sessionInfo.json */
export interface LoginAnswer extends Answer {
  /** Only a login gives one; a session check keeps the stored one. */
  sessionID?: string
  xsrf_token?: string
  /** false or 0 when the session has ended. */
  user?: SessionUser | false | 0
  appVersions?: AppVersions
  info?: RequiredStep
}

/** GET user/logout */
export interface LogoutAnswer extends Answer {
  /** Where the single sign-on provider logs out too; carries a parameter "returnto=". */
  logoutRedirect?: string
}

/** POST user/requestNewPWD */
export interface NewPasswordRequest {
  givenName?: string
  surName?: string
  quorlID?: Id
  name: string
}

/** GET gettext/getAvailableLanguages */
export interface AvailableLanguages {
  languages: Record<string, { ID: string; name: string }>
}

/** POST error/post */
export interface ErrorReport {
  text: string
  info: unknown
  description?: string
  hash?: string
  level?: number
}
