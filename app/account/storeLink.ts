import { settings } from '@/settings.ts'
import type { AppType } from '@api/common.ts'

/** Returns the store page on which this phone can update the app. */
export const storeLink = (appType: AppType, agent: string): string =>
  /android/i.test(agent)
    ? `market://details?id=${settings.storePackageId[appType] ?? settings.storePackageId.stavora}`
    : `itms-apps://${settings.appStoreHost}/us/app/${settings.appStoreId[appType] ?? settings.appStoreId.stavora}`
