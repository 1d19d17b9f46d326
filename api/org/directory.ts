import type { ReactionType } from './reactions.ts'
import type { Answer, Flag, Id } from '../common.ts'
import type { GenericField } from '../fields.ts'

/** A user in the directory. The same data is shown in every hotel. */
export interface UserEntry {
  ID: Id
  name: string
  givenName?: string
  surName?: string
  image?: string
  lastChange?: number
  gender?: 'female' | 'male' | 'diverse' | 'unknown'
  position?: string
  department?: string
  role?: string
  homequorlID?: Id
  lastLogin?: number
  passwordsDisabled?: Flag
  [field: string]: unknown
}

/** Sizes of profile pictures in pixels. The server offers no others. */
export const portraitSizes = [50, 100, 200, 400]

export interface GroupEntry {
  ID: Id
  name: string
  quorlID: Id
  isPublic: 0 | 1 | 2 | '0' | '1' | '2'
  /** `tagList` is a JSON array of strings. */
  meta?: { tagList?: string; color?: string }
}

/** Membership of a user in a hotel. */
export interface MembershipRow {
  userID: Id
  /** "1" and "4" are active, "2" is listed separately, "0" is inactive. */
  isActivated: string
  /** The user's managers: user IDs, separated by commas. */
  managedBy: string
  /** States such as "external" and "noTasks", separated by commas. */
  states: string
}

type ToolField = GenericField & { label: string }

/** A tree of categories in which a custom tool files its entries. */
interface ToolTree {
  key: string
  /** Plural name of the tree's types, such as "Causes". */
  labelPlural?: string
  /** Title of the dialog for managing the types. */
  manageLabel?: string
  /** Label of the option by which the author of an entry has to acknowledge it. */
  optionEvaluation?: string
  /** Fields of an entry that a type can preset. */
  additionalFields?: ToolField[]
}

/** A tool that a hotel defines for itself, such as lost property. Its entries are tasks. */
export interface TmToolRecord {
  key: string
  name: string
  icon?: string
  /** Key of the product that enables the tool. */
  productName: string
  /** The module whose permissions apply to the tool. */
  accessedType?: string
  v2_tasks_type: string
  baseCtrl: string
  titleListing?: string
  titleDetail?: string
  /** Titles of the form for a new entry and for an existing one. */
  titleCreate?: string
  titleEdit?: string
  trees?: ToolTree[]
  categoryTreeKey?: string
  /** Additional fields of the form for new entries. */
  additionalFields?: ToolField[]
  /** Additional fields that users fill in when they take an action, by name of the action. */
  actionFields?: Record<string, ToolField[]>
  /** Additional columns in exports, with their labels. */
  exportFields?: Record<string, unknown>
  /** The `type` that finds the tool's entries in search requests. */
  searchType?: number | string
}

/** Options of a rich text field. */
export interface EditorOptions {
  /** Maximum length of the HTML in characters. */
  charCount?: number
  /** Whether typing "@" suggests no users. */
  hideAtUserAddressing?: Flag
  /** Whether to use a plain text field instead of the rich text editor. */
  useSimpleTextField?: Flag
  enableFormatOpt?: boolean
  enableMediaTool?: boolean
  options?: { useSimpleTextField?: Flag }
}

/** A hotel as sent by the server. The app adds its members and groups. */
export interface QuorlEntry {
  ID: Id
  name: string
  logo?: string
  lastChange?: number
  language?: string
  /** Six hexadecimal digits, without "#". */
  mainColor?: string
  timezone?: string
  createTime?: number
  /** Keys of the enabled products and modules. */
  products: string[]
  tmTools?: TmToolRecord[]
  domain?: string
  subDomain?: string
  customCss?: string
  /** "marketingCooperation" marks a quorl that isn't a hotel, but a marketing cooperation. */
  type?: string
  timezoneInfo?: { offset_winter: number; offset_summer: number }
  /** Overrides the default options of text fields. */
  editorOptions?: EditorOptions
  repairParkingStates?: unknown
  checklistTimeLimit?: unknown
  /** Columns that the hotel leaves out of exports. */
  disabledTmExportFields?: string[]
  defaultNewsTemplate?: Id
  defaultIdeaTemplate?: Id
  defaultHandoverTemplate?: Id
  defaultArticleTemplate?: Id
  /** Whether users have to describe their changes to an article. */
  versionCommentsRequired?: 'Y' | 'N'
  welcomeTemplate?: Id
  hideUserPieCharts?: Flag
  facebookUser?: Id
  facebookHotelUser?: Id
  userProfileRestrictions?: {
    lockedProfileFields?: Record<string, Flag>
    actions?: Record<string, Flag>
  }
  hideProfileInfos?: Record<string, Flag>
  resetPassword?: { value: unknown }
  quorlEmailSettings?: unknown
  /** Reactions that users can add to moments, by ID. */
  momentsData?: { reactionTypes?: Record<string, ReactionType> }
  /** Whether the hotel knows who stays there, from a reservation system (PMS) or a list of stays. */
  knowsGuests?: Flag
  hasStayList?: Flag
  /**
   * Whether to warn before opening an external link: every time ("always-alert"), or until the user trusts the address
   * ("alert-once").
   */
  hasExternalLinkFeature?: Flag
  externalLinkClickPermission?: string
  /** Whether texts can embed external pages, and which: "always-allow", "user-confirmation" or "never-allow". */
  hasIframePermissionFeature?: Flag
  iframeEmbedPermission?: string
  /** "selected-domain": only origins in `iframeEmbedWhiteList` are allowed. */
  iframeEmbedPermissionType?: string
  iframeEmbedWhiteList?: string[]
  /** Whether pictures from unencrypted (HTTP) pages are loaded through the server. */
  hasHTTPImageFeature?: Flag
  /** Whether users have a personnel number. */
  personnelNumberActive?: Flag
}

export type QuorlLock = 'no_request' | 'requested' | 'denied' | 'approved'

/** GET quorl.json */
export interface QuorlList extends Answer {
  quorls: QuorlEntry[]
  names: Record<string, string>
  lockedQuorls?: Record<string, QuorlLock>
}

/** GET user.json */
export interface UserList extends Answer {
  users: Record<string, UserEntry>
}

/** GET group.json */
export interface GroupList extends Answer {
  groups: Record<string, GroupEntry>
}

/** GET quorl2user.json */
export interface MembershipList extends Answer {
  quorl2user: Record<string, MembershipRow[]>
}

/** GET group2user.json */
export interface GroupMembers extends Answer {
  group2user: Record<string, Id[]>
  user2group: Record<string, Id[]>
}

export interface DateFormatSetting {
  key: string
  name: string
  example: string
  formats: { date: string; time: string; datetime: string; dateonly: string }
}

export type Wording = Partial<
  Record<'handover' | 'handovers' | 'handbook' | 'members' | 'housekeeping' | 'user' | 'stavora', string>
>

/** Settings of the current hotel. */
export interface QuorlGlobalsRecord {
  ID: Id
  name: string
  image?: string
  lastChange?: number
  language?: string
  /** Six hexadecimal digits, with or without "#". */
  color?: string
  dateformat?: DateFormatSetting
  /** The hotel's own names for modules. */
  wording?: Wording
  ssoOptions?: unknown
  defaultStreamType?: string
  housekeepingQuorlID?: Id
  mobilePinExpiration?: number | string
  mobilePinGroupSetting?: 'all' | 'onlyGroups' | 'notGroups'
  mobilePinGroupList?: Id[]
  /** Beginning of the URLs on tags, such as "hotel.example/tag". The default is the app's own host and "/tag". */
  smartTagHost?: string
  /** Whether the server can send mail. Older servers omit it. */
  sendsMails?: boolean
}

/** GET quorl/current.json */
export interface QuorlGlobalsAnswer extends Answer {
  quorl: QuorlGlobalsRecord
}
