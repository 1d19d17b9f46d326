import { settings } from '@/settings.ts'
import type { AppOS, AppType } from '@api/common.ts'
import { areas, moduleAreas, type AreaModule } from '@api/house/entryTypes.ts'

export const appVersion = 62
export const build = 300095

export type ModuleKey = 'home' | AreaModule
/** Every module that a quorl can switch on, in the order of the menu. */
export const possibleModules: ModuleKey[] = ['home', ...moduleAreas.map(area => areas[area].module)]

/** Where the server is, and for which edition the page runs. */
function generateAPIBase(
  page: { host: string; origin: string },
  appOS: AppOS,
  appType: AppType,
): { apiBase: string; appType: AppType } {
  const own = `${page.origin}/`
  const name = page.host.replace(/:\d+$/, '')
  if (settings.developerHosts.includes(name)) return { apiBase: own, appType }
  if (appOS === 'browserapp') return { apiBase: own, appType: settings.editionHosts[page.host] ?? appType }
  return { apiBase: settings.apiBases[appOS], appType }
}

export const appOS = settings.appOS
export const { apiBase, appType } = generateAPIBase(window.location, appOS, settings.appType)

/** The other editions have a logo of their own, where the page comes from their server. */
const namedEdition = ['salvora', 'plenora'].find(name => appOS === 'browserapp' && apiBase.includes(name))
export const editionLogo = `/img/logo${namedEdition ? `_${namedEdition}` : ''}.svg`

/** The number in a page address such as "/builds/1234/"; empty where the page has none. */
export const webAppVersion = /builds\/(\d+)\//.exec(document.querySelector('base')?.href ?? '')?.[1] ?? ''
