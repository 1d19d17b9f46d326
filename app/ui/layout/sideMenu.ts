import type { ModuleKey } from '@/core/environment.ts'
import { entryType } from '@/core/org/entryTypes.ts'
import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { quorls } from '@/core/org/quorls.ts'
import { memorized } from '@/core/notifications/memorized.ts'
import { membership } from '@/core/people/membership.ts'
import { user } from '@/core/session/user.ts'
import { drafts } from '@/core/session/serverDrafts.ts'
import { ucfirst } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Wording } from '@api/org/directory.ts'
import { areas, moduleAreas, type AreaModule, type EntryWord, type ModuleArea } from '@api/org/entryTypes.ts'
import { shallowReactive, shallowRef } from 'vue'

export interface SideMenuEntry {
  /** The route without its leading slash. */
  url: string
  title: string
  iconType: string
  /** Number of entries on that page. */
  count?: number
}

/**
 * Tools whose pages are in higher layers. Injected by main.ts; each function returns nothing for users without access.
 */
export const addedTools = shallowReactive<(() => SideMenuEntry[])[]>([])

/**
 * Returns the number of drafts. A higher layer replaces this function with one that also counts the drafts on this
 * device.
 */
export const countDrafts = shallowRef(() => drafts.value?.length ?? 0)

export const sidenavOpen = shallowRef(false)

/** Returns the hotel's own word, or else the default one. */
const customWording = (key: keyof Wording, defaultWord: string) =>
  ucfirst(currentGlobals.value?.wording?.[key] || defaultWord)

/** Names of the areas. Each text is written out, so that it can be found in the code. */
const names: Record<ModuleArea, () => string> = {
  handover: () => customWording('handovers', lang.t('Handovers', 'handover')),
  news: () => lang.t('News', 'news'),
  idea: () => lang.t('Ideas', 'ideas'),
  article: () => customWording('handbook', lang.t('Handbook', 'handbook')),
  task: () => lang.t('Tasks', 'tasks'),
  calendar: () => lang.t('Calendar', 'calendar'),
  repair: () => lang.t('Repairs', 'repairs'),
  guest: () => lang.t('Guest requests', 'guestRequests'),
  housekeeping: () => customWording('housekeeping', lang.t('Housekeeping', 'housekeeping')),
  asset: () => lang.t('Assets', 'assets'),
  ppm: () => lang.t('Preventive maintenance', 'repairs'),
}

/** Returns the name that the hotel uses for a module. */
export function moduleName(key: ModuleKey): string {
  const area = moduleAreas.find(moduleArea => areas[moduleArea].module === key)
  return area ? names[area]() : ''
}

function moduleEntry(key: AreaModule): SideMenuEntry {
  // `satisfies` ensures that the module is a valid name for its area: otherwise the entry would lead nowhere.
  const { list, icon } = entryType(key satisfies EntryWord)!
  return { url: list.slice(1), title: moduleName(key), iconType: icon }
}

/**
 * Returns the menu entries of the user's tools: the modules of their hotels in a fixed order, except that their
 * preferred one comes first, then custom tools and added ones.
 */
export function toolEntries(): SideMenuEntry[] {
  const modules = membership.getModules().filter(key => key !== 'home')
  const isPreferred = (key: ModuleKey) => key === user.get()?.firstModule
  const sortedModules = [...modules.filter(isPreferred), ...modules.filter(key => !isPreferred(key))]
  const customTools = Object.values(quorls.getTmTools() ?? {}).filter(tool => membership.hasProduct(tool.productName))
  return [
    ...sortedModules.map(moduleEntry),
    ...customTools.map(tool => ({ url: `tmTool/${tool.key}`, title: tool.name, iconType: tool.icon ?? '' })),
    ...addedTools.flatMap(getEntries => getEntries()),
  ]
}

/** Returns the entries after the tools. */
export function otherEntries(): SideMenuEntry[] {
  const entries: SideMenuEntry[] = [{ url: 'settings', title: lang.t('Settings', 'mobileApp'), iconType: 'settings' }]
  if (membership.hasProduct('memberlist', user.get()?.homequorlID)) {
    entries.push({
      url: 'user',
      title: customWording('members', lang.t('Members', 'members')),
      iconType: 'projectUser',
    })
  }
  entries.push({ url: 'feedback', title: lang.t('Feedback', 'feedback'), iconType: 'feedback' })
  return entries
}

/** Returns the entries before the tools. */
export function firstEntries(): SideMenuEntry[] {
  const entries: SideMenuEntry[] = [{ url: 'home', title: lang.t('Home', 'mobileApp'), iconType: 'home' }]
  const products = quorls.get()?.[currentGlobals.value?.ID ?? '']?.products ?? []
  if (products.includes('dashboard') && products.includes('dashboardMobile')) {
    entries.push({ url: 'dashboard', title: lang.t('Dashboard', 'mobileApp'), iconType: 'dashboard' })
  }
  entries.push(
    {
      url: 'memorized',
      title: lang.t('Memorized', 'mobileApp'),
      iconType: 'memorized',
      count: memorized.get().length,
    },
    {
      url: 'memorized?listType=favList',
      title: lang.t('Bookmarks', 'mobileApp'),
      iconType: 'favored',
      count: memorized.get('favList').length,
    },
  )
  const draftCount = countDrafts.value()
  if (draftCount) {
    entries.push({ url: 'drafts', title: lang.t('Drafts', 'mobileApp'), iconType: 'drafts', count: draftCount })
  }
  return entries
}

/** Returns the menu entry that a route belongs to. */
export function activeEntry(path: string, query: Record<string, unknown>): string {
  const [area = '', tool] = path.split('/').filter(Boolean)
  if (area === 'memorized' && query.listType === 'favList') return 'memorized?listType=favList'
  if (area === 'tmTool') return `tmTool/${tool}`
  // The route of an entry may begin with another word than that of its list, such as "handover" and "handovers".
  return entryType(area)?.list.slice(1) ?? area
}
