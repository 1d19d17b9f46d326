import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { Wording } from '@api/org/directory.ts'
import {
  areaInfo,
  searchNumberOf,
  findEntryType,
  type Area,
  type EntryTypeName,
  type Lock,
} from '@api/org/entryTypes.ts'
import type { ItemRef } from '@api/entries/notifications.ts'
import { currentGlobals } from './quorlGlobals.ts'
import { quorls, type TmTool } from './quorls.ts'

/** The IDs of an entry, collected from whichever fields a record has. */
interface EntryKeys {
  id: Id
  taskID: Id
  dayID: Id
  ref: ItemRef
}

/** How the app displays and opens entries of a type. */
interface EntryDisplay {
  /** Route of an entry, or '' if it has none. */
  detail: (place: EntryKeys) => string
  name: (count: number) => string
}

export interface EntryType extends EntryDisplay {
  /** Route of the list. */
  list: string
  /** Icon name for `getIcon()`. */
  icon: string
  /** Member state that blocks the user's access to these entries. */
  exclusion?: Lock
  /** Number of the type in search requests. */
  searchType?: string
  /** Whether its entries are identified by a task and an occurrence. */
  hasOccurrences: boolean
}

const listRoutes: Record<Exclude<Area, 'tool'>, string> = {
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

const customWording = (key: keyof Wording, otherwise: string) => currentGlobals.value?.wording?.[key] || otherwise

const workBase = ({ basicSettingsType, info }: ItemRef) =>
  (info?.basicSettingsType ?? basicSettingsType) === 'ppm' ? '/ppm' : '/housekeeping'

/** Returns the URL of the administration page that a notification refers to, on the hotel's own domain. */
function adminPage({ ref }: EntryKeys): string {
  const quorl = quorls.get()?.[ref.quorlID ?? '']
  const page = adminPageName(ref)
  return quorl && page ? `//${quorl.subDomain}.${quorl.domain}/#!/admin/${page}` : ''
}

function adminPageName({ actionTypes, headline }: ItemRef): string | undefined {
  if (actionTypes?.includes('deviceApproval')) return 'devices'
  if (actionTypes?.includes('reject')) return 'user'
  return /backup/i.test(headline ?? '') ? 'backup' : undefined
}

/** Returns the address of a moment. An invitation to share one leads to the list of moments. */
function moment({ id, ref }: EntryKeys): string {
  const isInvitation = ref.actionTypes?.some(type => type === 'addMoment' || type === 'addMomentLoginSummary')
  const list = '/home?type=Moments'
  return id && !isInvitation ? `${list}&momentID=${id}` : list
}

const task = {
  detail: ({ taskID, dayID }: EntryKeys) => `/tasks/detail/${taskID}/${dayID}`,
  name: (count: number) => (count === 1 ? lang.t('Task', 'home') : lang.t('Tasks', 'home')),
}

const article = {
  name: (count: number) => (count === 1 ? lang.t('Article', 'home') : lang.t('Articles', 'home')),
}

const work = {
  name: () => customWording('housekeeping', lang.t('Housekeeping', 'housekeeping')),
}

const displays: Record<EntryTypeName, EntryDisplay> = {
  handover: {
    detail: ({ id, ref }) => `/handover/detail/${id}${ref.info?.guestComm ? '/chat' : ''}`,
    name: count =>
      count === 1
        ? customWording('handover', lang.t('Handover', 'handover'))
        : customWording('handovers', lang.t('Handovers', 'handover')),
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
      count === 1
        ? customWording('user', lang.t('Person', 'home'))
        : customWording('members', lang.t('Members', 'members')),
  },
}

/** Notifications for a hotel's administrators. They don't belong to an entry, but open a page of the administration. */
const adminNotification: EntryType = {
  list: '/home',
  detail: adminPage,
  icon: 'activity',
  name: () => '',
  hasOccurrences: false,
}

const areaFields = (area: Area) => {
  const { lock, search } = areaInfo(area)
  return { exclusion: lock, searchType: search === undefined ? undefined : String(search) }
}

const findTool = (matches: (tool: TmTool) => boolean) => Object.values(quorls.getTmTools() ?? {}).findLast(matches)

/** Returns the type of a custom tool, which a quorl has defined for itself. */
const toolType = (tool: TmTool): EntryType => ({
  ...areaFields('tool'),
  list: `/tmTool/${tool.key}`,
  detail: ({ taskID, dayID }) => `/tmTool/${tool.key}/detail/${taskID}/${dayID}`,
  icon: findEntryType(tool.icon ?? '')?.name ?? tool.icon ?? '',
  name: count => (count === 1 ? tool.titleDetail : tool.titleListing) ?? tool.name,
  searchType: searchNumberOf(tool),
  hasOccurrences: true,
})

/**
 * Returns the entry type with this name, or a hotel's custom tool. In templates, "_TEMPLATE" is appended to the name. A
 * record of the type "taskIDMatchDbObject" has the name of its tool in `info`.
 */
export function entryType(itemType = '', info?: ItemRef['info']): EntryType | undefined {
  const typeName = itemType.replace('_TEMPLATE', '')
  const knownType = findEntryType(typeName)
  if (knownType) {
    const { name, area, hasOccurrences = false } = knownType
    return { ...displays[name], ...areaFields(area), list: listRoutes[area], icon: name, hasOccurrences }
  }
  if (typeName === 'quorl' || typeName === 'backup') return adminNotification
  const tool =
    typeName === 'taskIDMatchDbObject'
      ? findTool(({ key }) => key === info?.type)
      : findTool(({ key, v2_tasks_type }) => v2_tasks_type === typeName || key === typeName)
  return tool && toolType(tool)
}

/** Returns the name of an entry type: singular for a count of 1, otherwise plural. */
export const getTypeName = (itemType: string, count = 1): string => entryType(itemType)?.name(count || 1) ?? ''

/** Returns the route of an area, given any of its names or a custom tool. Unknown names lead to the home page. */
export const getAreaURL = (area: string): string =>
  entryType(area)?.list ?? (area === 'analytics' ? '/analytics' : '/home')

/** Returns the route of an entry, or '' if it has none. A route that begins with "//" is a page outside the app. */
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
 * Converts a link in a text, a scanned code or an address of an older version to a route. Returns false if it doesn't
 * lead into the app. The caller has to check the host of the link.
 */
export function urlToAppLocation(link: string): string | false {
  const routeStart = link.indexOf('#!/')
  const path = (routeStart < 0 ? link : link.slice(routeStart + 2)).replace(/#currentItem$/, '')

  // "/news/show/5"
  const shownEntry = /\/(handover|news|ideas|user)\/show\/(\d+)/.exec(path)
  if (shownEntry) return `/${shownEntry[1]}/detail/${shownEntry[2]}`
  // "/handbook/show/article-5"
  const shownArticle = /\/handbook\/show\/(article-|category-)(\d+)/.exec(path)
  if (shownArticle) {
    const [, type, ID] = shownArticle
    return type === 'article-' ? `/handbooks/detail/${ID}` : `/handbooks?categoryID=${ID}`
  }

  // "/news?ID=5", or a list with other filters
  const [postList] = /^\/(news|ideas|handovers|handbooks)/.exec(path) ?? []
  if (postList) {
    const [, ID] = /\WID=(\d+)/.exec(path) ?? []
    return ID ? `${postList.replace('handovers', 'handover')}/detail/${ID}` : path
  }
  // "/repair?taskID=5&dayID=6", or a list with other filters
  const [taskList] = /^\/(tasks|guest|repair|calendar|tmTool\/[\w-]+)/.exec(path) ?? []
  if (taskList) {
    const [, taskID] = /taskID=(\d+)/.exec(path) ?? []
    const [, dayID = 0] = /dayID=(\d+)/.exec(path) ?? []
    return taskID ? `${taskList}/detail/${taskID}/${dayID}` : path
  }
  // "/housekeeping?workid=5"
  const openedWork = /^\/(housekeeping|ppm)\?workid=(\d+)/.exec(path)
  if (openedWork) return `/${openedWork[1]}/detail/${openedWork[2]}`

  const otherScreens =
    /^\/(analytics|assets|dashboard|handover\/detail|home|housekeeping|mobileTag|moments|ppm|reports|search|settings|statistics|user)\b/
  return otherScreens.test(path) && path
}
