import { settings } from '@/settings.ts'
import { expect, it } from 'vitest'
import { storeLink } from './storeLink.ts'

const { storePackageId, appStoreId, appStoreHost } = settings

it.each([
  ['plenora', 'Linux; Android 16', `market://details?id=${storePackageId.plenora}`],
  ['tendora', 'ANDROID', `market://details?id=${storePackageId.stavora}`],
  ['vemla', 'iPad; CPU OS', `itms-apps://${appStoreHost}/us/app/${appStoreId.vemla}`],
] as const)('%s on "%s" gets its new version from %s', (appType, agent, link) =>
  expect(storeLink(appType as never, agent)).toBe(link),
)
