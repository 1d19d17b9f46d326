import { settings } from '@/settings.ts'
import type { AppOS, AppType } from '@api/common.ts'
import { areas, moduleAreas, type AreaModule } from '@api/org/entryTypes.ts'

export const appVersion = 62
export const build = 300095

export type ModuleKey = 'home' | AreaModule
/** All modules that a quorl can enable, in the order of the menu. */
export const possibleModules: ModuleKey[] = ['home', ...moduleAreas.map(area => areas[area].module)]

/** Returns the URL of the server, and the edition of the app. */
function generateAPIBase(
  page: { host: string; origin: string },
  appOS: AppOS,
  appType: AppType,
): { apiBase: string; appType: AppType } {
  const pageBase = `${page.origin}/`
  const name = page.host.replace(/:\d+$/, '')
  if (settings.developerHosts.includes(name)) return { apiBase: pageBase, appType }
  if (appOS === 'browserapp') return { apiBase: pageBase, appType: settings.editionHosts[page.host] ?? appType }
  return { apiBase: settings.apiBases[appOS], appType }
}

export const appOS = settings.appOS
export const { apiBase, appType } = generateAPIBase(window.location, appOS, settings.appType)

/** Other editions have their own logo if the page comes from their server. */
const namedEdition = ['salvora', 'plenora'].find(name => appOS === 'browserapp' && apiBase.includes(name))
export const editionLogo = `/img/logo${namedEdition ? `_${namedEdition}` : ''}.svg`

/** The build number in a page URL such as "/builds/1234/", otherwise empty. */
export const webAppVersion = /builds\/(\d+)\//.exec(document.querySelector('base')?.href ?? '')?.[1] ?? ''
