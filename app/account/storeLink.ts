import { settings } from '@/settings.ts'
import type { AppType } from '@api/common.ts'

/** Returns the store page on which this phone can update the app. `agent` is the user agent of the browser. */
export function storeLink(appType: AppType, agent: string): string {
  const { storePackageId, appStoreHost, appStoreId } = settings
  const isAndroid = /android/i.test(agent)
  if (isAndroid) return `market://details?id=${storePackageId[appType] ?? storePackageId.stavora}`
  return `itms-apps://${appStoreHost}/us/app/${appStoreId[appType] ?? appStoreId.stavora}`
}
