import type { AppOS, AppType } from '@api/common.ts'

/**
 * What a build is made for. The edition and the system come from the environment of the build
 * (`VITE_APP_TYPE`, `VITE_APP_OS`); the rest is filled in here, with defaults that work on a developer's machine.
 */
export const settings = {
  appType: (import.meta.env.VITE_APP_TYPE ?? 'stavora') as AppType,
  appOS: (import.meta.env.VITE_APP_OS ?? 'browserapp') as AppOS,

  /** Hosts whose pages talk to their own origin, whatever the system. */
  developerHosts: ['localhost', '127.0.0.1', '10.0.2.2'],
  /** Where the phone builds find their server. */
  apiBases: {
    android: 'https://app.stavora.example/',
    ios: 'https://app.plenora.example/',
  },
  /** Browser pages of these hosts run as another edition. */
  editionHosts: {
    'app.salvora.example': 'salvora',
    'app.plenora.example': 'plenora',
  } as Partial<Record<string, AppType>>,

  /** Pages of this domain belong to the service, so links to them come without a warning. */
  serviceDomain: 'stavora.example',
  storePackageId: {
    stavora: 'example.stavora.app',
    plenora: 'example.plenora.app',
    salvora: 'example.salvora.app',
    vemla: 'example.vemla.app',
  } as Record<AppType, string>,
  appStoreHost: 'apps.apple.com',
  appStoreId: { stavora: '', plenora: '', salvora: '', vemla: '' } as Record<AppType, string>,
  /** Categories of tasks whose checklists go on with the answers of the last one. */
  continuedCategories: ['4294967323', '19580755902473', '19580755902469'],
}
