import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { Wording } from '@api/house/directory.ts'
import {
  areaInfo,
  searchNumberOf,
  typeOfWord,
  type Area,
  type EntryTypeName,
  type Lock,
} from '@api/house/entryTypes.ts'
import type { ItemRef } from '@api/entries/notifications.ts'
import { currentGlobals } from './quorlGlobals.ts'
import { quorls, type TmTool } from './quorls.ts'

/** What names one entry, read from whichever fields a record has. */
interface Place {
  id: Id
  taskID: Id
  dayID: Id
  ref: ItemRef
}

/** How the app shows and opens the entries of a type. */
interface Shown {
  /** The route of one entry; '' where there is none. */
  detail: (place: Place) => string
  name: (count: number) => string
}

export interface EntryType extends Shown {
  /** The route of its list. */
  list: string
  /** For getIcon. */
  icon: string
  /** The state of external people who are kept out. */
  exclusion?: Lock
  /** Its number in requests of the search. */
  searchType?: string
  /** Its entries are named by a task and a day. */
  hasDays: boolean
}

const lists: Record<Exclude<Area, 'tool'>, string> = {
  handover: '/handovers',
  news: '/news',
  idea: '/ideas',
  article: '/handbooks',
  task: '/tasks',
  calendar: '/calendar',
  repair: '/repair',
  guest: '/guest',
  housekeeping: '/housekeeping',
  asset: '/assets',
  ppm: '/ppm',
  moment: '/moments',
  report: '/reports',
  user: '/user',
}

const word = (key: keyof Wording, otherwise: string) => currentGlobals.value?.wording?.[key] || otherwise

const workBase = ({ basicSettingsType, info }: ItemRef) =>
  (info?.basicSettingsType ?? basicSettingsType) === 'ppm' ? '/ppm' : '/housekeeping'

/** A notice to administrators opens on the quorl's own web address. */
function adminPage({ ref }: Place): string {
  const quorl = quorls.get()?.[ref.quorlID ?? '']
  const page =
    (ref.actionTypes?.includes('deviceApproval') && 'devices') ||
    (ref.actionTypes?.includes('reject') && 'user') ||
    (/backup/i.test(ref.headline ?? '') && 'backup')
  return quorl && page ? `//${quorl.subDomain}.${quorl.domain}/#!/admin/${page}` : ''
}

function moment({ id, ref }: Place): string {
  const isInvitation = ref.actionTypes?.some(one => one === 'addMoment' || one === 'addMomentLoginSummary')
  return `/home?type=Moments${id && !isInvitation ? `&momentID=${id}` : ''}`
}

const task = {
  detail: ({ taskID, dayID }: Place) => `/tasks/detail/${taskID}/${dayID}`,
  name: (count: number) => (count === 1 ? lang.t('Task', 'home') : lang.t('Tasks', 'home')),
}

const article = {
  name: (count: number) => (count === 1 ? lang.t('Article', 'home') : lang.t('Articles', 'home')),
}

const work = {
  name: () => word('housekeeping', lang.t('Housekeeping', 'housekeeping')),
}

const shown: Record<EntryTypeName, Shown> = {
  handover: {
    detail: ({ id, ref }) => `/handover/detail/${id}${ref.info?.guestComm ? '/chat' : ''}`,
    name: count =>
      count === 1
        ? word('handover', lang.t('Handover', 'handover'))
        : word('handovers', lang.t('Handovers', 'handover')),
  },
  news: { detail: ({ id }) => `/news/detail/${id}`, name: () => lang.t('News', 'home') },
  idea: {
    detail: ({ id }) => `/ideas/detail/${id}`,
    name: count => (count === 1 ? lang.t('Idea', 'home') : lang.t('Ideas', 'home')),
  },
  article: { ...article, detail: ({ id }) => `/handbooks/detail/${id}` },
  category: { ...article, detail: ({ id }) => `/handbooks?categoryID=${id}` },
  task,
  walk: task,
  inspection: task,
  repair: {
    detail: ({ taskID, dayID }) => `/repair/detail/${taskID}/${dayID}`,
    name: count => (count === 1 ? lang.t('Repair order', 'home') : lang.t('Repair orders', 'home')),
  },
  guest: {
    detail: ({ taskID }) => `/guest/detail/${taskID}/0`,
    name: count => (count === 1 ? lang.t('Guest Request', 'home') : lang.t('Guest Requests', 'home')),
  },
  calendar: {
    detail: () => '/calendar',
    name: count => (count === 1 ? lang.t('Calendar', 'home') : lang.t('Calendars', 'home')),
  },
  appointment: {
    detail: ({ id, taskID, dayID }) => `/calendar/detail/${taskID || id}/${dayID}`,
    name: count => (count === 1 ? lang.t('Appointment', 'home') : lang.t('Appointments', 'home')),
  },
  housekeeping: { ...work, detail: ({ ref }) => `${workBase(ref)}/` },
  work: { ...work, detail: ({ id, ref }) => `${workBase(ref)}/detail/${id}` },
  workLabel: { ...work, detail: ({ ref }) => `${workBase(ref)}/detail/${ref.workGroupID}` },
  asset: {
    detail: ({ id }) => `/assets/detail/${id}`,
    name: () => lang.t('Assets', 'assets'),
  },
  ppm: { detail: () => '/ppm', name: () => lang.t('Preventive maintenance', 'repairs') },
  moment: {
    detail: moment,
    name: count => (count === 1 ? lang.t('Moment', 'home') : lang.t('Moments', 'home')),
  },
  report: { detail: ({ id }) => `/reports/detail/${id}`, name: () => lang.t('Reports', 'header') },
  user: {
    detail: ({ id, ref }) => `/user/detail/${ref.userID ?? id}`,
    name: count =>
      count === 1 ? word('user', lang.t('Person', 'home')) : word('members', lang.t('Members', 'members')),
  },
}

/** What the server tells administrators of a quorl: no entry, but it can be opened. */
const notice: EntryType = { list: '/home', detail: adminPage, icon: 'activity', name: () => '', hasDays: false }

const areaFields = (area: Area) => {
  const { lock, search } = areaInfo(area)
  return { exclusion: lock, searchType: search === undefined ? undefined : String(search) }
}

const findTool = (matches: (tool: TmTool) => boolean) => Object.values(quorls.getTmTools() ?? {}).findLast(matches)

/** A task tool that quorls define for themselves, as a type like the others. */
const toolType = (tool: TmTool): EntryType => ({
  ...areaFields('tool'),
  list: `/tmTool/${tool.key}`,
  detail: ({ taskID, dayID }) => `/tmTool/${tool.key}/detail/${taskID}/${dayID}`,
  icon: typeOfWord(tool.icon ?? '')?.name ?? tool.icon ?? '',
  name: count => (count === 1 ? tool.titleDetail : tool.titleListing) ?? tool.name,
  searchType: searchNumberOf(tool),
  hasDays: true,
})

/**
 * All that is known of a type, by any of its words or by a quorl's task tool. The content of a template has the word of
 * its type with "_TEMPLATE" behind it. A record of type "taskIDMatchDbObject" names its tool in `info`.
 */
export function entryType(itemType = '', info?: ItemRef['info']): EntryType | undefined {
  const plain = itemType.replace('_TEMPLATE', '')
  const known = typeOfWord(plain)
  if (known) {
    const { name, area, hasDays = false } = known
    return { ...shown[name], ...areaFields(area), list: lists[area], icon: name, hasDays }
  }
  if (plain === 'quorl' || plain === 'backup') return notice
  const tool = findTool(one =>
    plain === 'taskIDMatchDbObject' ? one.key === info?.type : one.v2_tasks_type === plain || one.key === plain,
  )
  return tool && toolType(tool)
}

/** The display name: for one, or for any other number. */
export const getTypeName = (itemType: string, count = 1): string => entryType(itemType)?.name(count || 1) ?? ''

/** The screen of an area, named by any of its words or by a task tool; the home screen for an unknown word. */
export const getAreaURL = (area: string): string =>
  entryType(area)?.list ?? (area === 'analytics' ? '/analytics' : '/home')

/** The route of an entry; '' when it has none. One that begins with "//" is a page of its own outside the app. */
export function getItemURL(ref: ItemRef): string {
  const type = entryType(ref.itemType ?? ref.type, ref.info)
  if (!type) return ref.userID ? `/user/detail/${ref.userID}` : ''
  return type.detail({
    id: ref.itemID ?? ref.ID ?? ref.id ?? '',
    taskID: ref.taskID || ref.info?.taskID || 0,
    dayID: ref.dayID || ref.info?.dayID || 0,
    ref,
  })
}

/**
 * The route that a link in a text, a scanned code or an address of former versions leads to; false when it is none of
 * the app. Whether the link's host is one of the app's is for the caller to know.
 */
export function urlToAppLocation(link: string): string | false {
  const inApp = link.indexOf('#!/')
  const path = (inApp < 0 ? link : link.slice(inApp + 2)).replace(/#currentItem$/, '')

  const [, area, id] = /\/(handover|news|ideas|user)\/show\/(\d+)/.exec(path) ?? []
  if (area) return `/${area}/detail/${id}`
  const [, kind, number] = /\/handbook\/show\/(article-|category-)(\d+)/.exec(path) ?? []
  if (kind) return kind === 'article-' ? `/handbooks/detail/${number}` : `/handbooks?categoryID=${number}`

  const [list] = /^\/(news|ideas|handovers|handbooks)/.exec(path) ?? []
  if (list) {
    const [, single] = /\WID=(\d+)/.exec(path) ?? []
    return single ? `${list.replace('handovers', 'handover')}/detail/${single}` : path
  }
  const [tasks] = /^\/(tasks|guest|repair|calendar|tmTool\/[\w-]+)/.exec(path) ?? []
  if (tasks) {
    const [, taskID] = /taskID=(\d+)/.exec(path) ?? []
    const [, dayID = 0] = /dayID=(\d+)/.exec(path) ?? []
    return taskID ? `${tasks}/detail/${taskID}/${dayID}` : path
  }
  const [, works, workID] = /^\/(housekeeping|ppm)\?workid=(\d+)/.exec(path) ?? []
  if (works) return `/${works}/detail/${workID}`
  const screens =
    /^\/(analytics|assets|dashboard|handover\/detail|home|housekeeping|mobileTag|moments|ppm|reports|search|settings|statistics|user)\b/
  return screens.test(path) && path
}
