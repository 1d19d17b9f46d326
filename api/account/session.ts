import type { Answer, AppOS, AppType, Id } from '../common.ts'

/** The signed-in user. Fields that aren't declared here are kept. */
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
  /** The first page after signing in: "home", or the key of an area. */
  startingPage?: string
  /** Module that the user mostly works with. It is shown at the top of the menu. */
  firstModule?: 'housekeeping'
  /** "external" for external users. */
  role?: string
  isAdmin?: boolean
  mobilePinNotSet?: boolean
  autoLogout?: string
  hideEmail?: boolean
  forceDateForTimeago?: boolean
  iconCounter?: boolean
  /** URLs that open without a warning. */
  externalLinkClickAllowedList?: string[]
  /** Origins that may be embedded in texts as iframes. */
  iframeEmbedAllowedUrl?: string[]
  /** Token that gives access to files only. Sent as "SI" in their URLs. */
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
  /** The reason why this user can't sign in. Empty if they can. */
  error?: string
  loginType?: 'password' | 'singleSignOn'
  /** Kind of single sign-on, such as "saml" or "oauth", in upper or lower case. */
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

/** Response of POST user/json-login and POST user/sessionInfo.json */
export interface LoginAnswer extends Answer {
  /** Only set after signing in: a session check keeps the stored ID. */
  sessionID?: string
  xsrf_token?: string
  /** false or 0 if the session has ended. */
  user?: SessionUser | false | 0
  appVersions?: AppVersions
  info?: RequiredStep
}

/** GET user/logout */
export interface LogoutAnswer extends Answer {
  /** URL that also ends the session at the single sign-on provider. Contains a parameter "returnto=". */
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
