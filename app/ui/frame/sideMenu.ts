import type { ModuleKey } from '@/core/environment.ts'
import { entryType } from '@/core/house/entryTypes.ts'
import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { quorls } from '@/core/house/quorls.ts'
import { memorized } from '@/core/notices/memorized.ts'
import { membership } from '@/core/people/membership.ts'
import { user } from '@/core/session/user.ts'
import { drafts } from '@/core/waiting/drafts.ts'
import { ucfirst } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Wording } from '@api/house/directory.ts'
import { areas, moduleAreas, type AreaModule, type EntryWord, type ModuleArea } from '@api/house/entryTypes.ts'
import { shallowReactive, shallowRef } from 'vue'

export interface SideMenuEntry {
  /** The route without its slash in front. */
  url: string
  title: string
  iconType: string
  /** How many entries wait there. */
  count?: number
}

/** Tools whose screens stand further up in the house: main.ts hands them over, for those who may open them. */
export const addedTools = shallowReactive<(() => SideMenuEntry[])[]>([])

/** Further up in the house it is known which drafts only this device has. */
export const countDrafts = shallowRef(() => drafts.value?.length ?? 0)

/** Whether the side menu is open. */
export const sidenavOpen = shallowRef(false)

const word = (key: keyof Wording, otherwise: string) => ucfirst(currentGlobals.value?.wording?.[key] || otherwise)

/** Written out for each area, so that the texts can be found where they are looked up. */
const names: Record<ModuleArea, () => string> = {
  handover: () => word('handovers', lang.t('Handovers', 'handover')),
  news: () => lang.t('News', 'news'),
  idea: () => lang.t('Ideas', 'ideas'),
  article: () => word('handbook', lang.t('Handbook', 'handbook')),
  task: () => lang.t('Tasks', 'tasks'),
  calendar: () => lang.t('Calendar', 'calendar'),
  repair: () => lang.t('Repairs', 'repairs'),
  guest: () => lang.t('Guest requests', 'guestRequests'),
  housekeeping: () => word('housekeeping', lang.t('Housekeeping', 'housekeeping')),
  asset: () => lang.t('Assets', 'assets'),
  ppm: () => lang.t('Preventive maintenance', 'repairs'),
}

/** What a module is called here. */
export function moduleName(key: ModuleKey): string {
  const area = moduleAreas.find(one => areas[one].module === key)
  return area ? names[area]() : ''
}

const entryOf = (key: AreaModule): SideMenuEntry => {
  // A module that is no word of its area would lead nowhere.
  const { list, icon } = entryType(key satisfies EntryWord)!
  return { url: list.slice(1), title: moduleName(key), iconType: icon }
}

/** What the person works with: the modules of her quorls in their fixed order, hers at the top, the quorls' own tools, and what is made of it all. */
export function toolEntries(): SideMenuEntry[] {
  const own = Object.values(quorls.getTmTools() ?? {}).filter(tool => membership.hasProduct(tool.productName))
  const isFirst = (key: ModuleKey) => Number(key === user.get()?.firstModule)
  const modules = membership.getModules().toSorted((a, b) => isFirst(b) - isFirst(a))
  return [
    ...modules.flatMap(key => (key === 'home' ? [] : entryOf(key))),
    ...own.map(tool => ({ url: `tmTool/${tool.key}`, title: tool.name, iconType: tool.icon ?? '' })),
    ...addedTools.flatMap(entries => entries()),
  ]
}

export function otherEntries(): SideMenuEntry[] {
  const members = { url: 'user', title: word('members', lang.t('Members', 'members')), iconType: 'projectUser' }
  return [
    { url: 'settings', title: lang.t('Settings', 'mobileApp'), iconType: 'settings' },
    ...(membership.hasProduct('memberlist', user.get()?.homequorlID) ? [members] : []),
    { url: 'feedback', title: lang.t('Feedback', 'feedback'), iconType: 'feedback' },
  ]
}

export function firstEntries(): SideMenuEntry[] {
  const products = quorls.get()?.[currentGlobals.value?.ID ?? '']?.products ?? []
  const dashboard = { url: 'dashboard', title: lang.t('Dashboard', 'mobileApp'), iconType: 'dashboard' }
  const draftCount = countDrafts.value()
  return [
    { url: 'home', title: lang.t('Home', 'mobileApp'), iconType: 'home' },
    ...(products.includes('dashboard') && products.includes('dashboardMobile') ? [dashboard] : []),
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
    ...(draftCount
      ? [{ url: 'drafts', title: lang.t('Drafts', 'mobileApp'), iconType: 'drafts', count: draftCount }]
      : []),
  ]
}

/** The entry that a route belongs to. */
export function activeEntry(path: string, query: Record<string, unknown>): string {
  const [area = '', tool] = path.split('/').filter(Boolean)
  if (area === 'memorized' && query.listType === 'favList') return 'memorized?listType=favList'
  return area === 'tmTool' ? `tmTool/${tool}` : area
}
