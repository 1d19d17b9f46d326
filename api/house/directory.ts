import type { ReactionType } from './reactions.ts'
import type { Answer, Flag, Id } from '../common.ts'
import type { GenericField } from '../fields.ts'

/** One person in the directory, the same for every quorl. */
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

/** In pixels. People's pictures are drawn in no others. */
export const portraitSizes = [50, 100, 200, 400]

export interface GroupEntry {
  ID: Id
  name: string
  quorlID: Id
  isPublic: 0 | 1 | 2 | '0' | '1' | '2'
  /** `tagList` is a JSON list of words. */
  meta?: { tagList?: string; color?: string }
}

/** The membership of one person in one quorl. */
export interface MembershipRow {
  userID: Id
  /** "1" and "4" are active, "2" is listed apart, "0" is inactive. */
  isActivated: string
  /** User ids, separated by commas. */
  managedBy: string
  /** Words such as "external" and "noTasks", separated by commas. */
  states: string
}

type ToolField = GenericField & { label: string }

/** A tree by which a tool files its entries. */
interface ToolTree {
  key: string
  /** What its types are, "Causes" for example. */
  labelPlural?: string
  /** The title of the dialog in which its types are managed. */
  manageLabel?: string
  /** What that dialog calls the wish to acknowledge an entry. */
  optionEvaluation?: string
  /** What its types can preset in an entry. */
  additionalFields?: ToolField[]
}

/** A task tool that a quorl defines for itself. */
export interface TmToolRecord {
  key: string
  name: string
  icon?: string
  /** The product that switches the tool on. */
  productName: string
  /** The rights module of the tool. */
  accessedType?: string
  v2_tasks_type: string
  baseCtrl: string
  titleListing?: string
  titleDetail?: string
  /** Of its form, for a new entry and for a changed one. */
  titleCreate?: string
  titleEdit?: string
  trees?: ToolTree[]
  categoryTreeKey?: string
  /** What new entries are asked for. */
  additionalFields?: ToolField[]
  /** What actions are asked for, by the action's name. */
  actionFields?: Record<string, ToolField[]>
  /** The columns that exports of its entries have besides the usual ones, with their labels. */
  exportFields?: Record<string, unknown>
  /** The number under which the search finds its entries. */
  searchType?: number | string
}

/** What a field for texts with markup offers. */
export interface EditorOptions {
  /** The longest text, in characters of its markup. */
  charCount?: number
  /** No suggestions behind an "@". */
  hideAtUserAddressing?: Flag
  /** A plain text field in its place. */
  useSimpleTextField?: Flag
  enableFormatOpt?: boolean
  enableMediaTool?: boolean
  options?: { useSimpleTextField?: Flag }
}

/** A quorl as the server sends it; the session adds members and groups. */
export interface QuorlEntry {
  ID: Id
  name: string
  logo?: string
  lastChange?: number
  language?: string
  /** Six hexadecimal digits without "#". */
  mainColor?: string
  timezone?: string
  createTime?: number
  /** Keys of the products and modules that are switched on. */
  products: string[]
  tmTools?: TmToolRecord[]
  domain?: string
  subDomain?: string
  customCss?: string
  /** "marketingCooperation" marks a cooperation quorl. */
  type?: string
  timezoneInfo?: { offset_winter: number; offset_summer: number }
  /** Goes over what text fields offer by default. */
  editorOptions?: EditorOptions
  repairParkingStates?: unknown
  checklistTimeLimit?: unknown
  /** The columns that exports don't have here. */
  disabledTmExportFields?: string[]
  defaultNewsTemplate?: Id
  defaultIdeaTemplate?: Id
  defaultHandoverTemplate?: Id
  defaultArticleTemplate?: Id
  /** Whoever changes an article has to say what. */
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
  /** The kinds of reactions that people have to choose from, by their id. */
  momentsData?: { reactionTypes?: Record<string, ReactionType> }
  /** A reservation system or a list of stays tells who is in the hotel. */
  knowsGuests?: Flag
  hasStayList?: Flag
  /** Links that lead out of the app warn first: at each tap, or until the person remembers the address. */
  hasExternalLinkFeature?: Flag
  externalLinkClickPermission?: string
  /** Pages of others that stand in texts: "always-allow", "user-confirmation" or "never-allow". */
  hasIframePermissionFeature?: Flag
  iframeEmbedPermission?: string
  /** "selected-domain" lets the list of origins decide instead. */
  iframeEmbedPermissionType?: string
  iframeEmbedWhiteList?: string[]
  /** Pictures of unencrypted pages come through the server. */
  hasHTTPImageFeature?: Flag
  /** Whether people have a personnel number here. */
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

/** The settings of the quorl that the app runs for. */
export interface QuorlGlobalsRecord {
  ID: Id
  name: string
  image?: string
  lastChange?: number
  language?: string
  /** Six hexadecimal digits, with or without "#". */
  color?: string
  dateformat?: DateFormatSetting
  /** The quorl's own words for its modules. */
  wording?: Wording
  ssoOptions?: unknown
  defaultStreamType?: string
  housekeepingQuorlID?: Id
  mobilePinExpiration?: number | string
  mobilePinGroupSetting?: 'all' | 'onlyGroups' | 'notGroups'
  mobilePinGroupList?: Id[]
  /** What the addresses on tags begin with, such as "hotel.example/tag". Without it, the app's own host and "/tag". */
  smartTagHost?: string
  /** Whether there is a mail server; absent from older ones. */
  sendsMails?: boolean
}

/** GET quorl/current.json */
export interface QuorlGlobalsAnswer extends Answer {
  quorl: QuorlGlobalsRecord
}
