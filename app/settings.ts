import type { AppOS, AppType } from '@api/common.ts'

/**
 * Settings of a build. The edition and the system come from the environment (`VITE_APP_TYPE`, `VITE_APP_OS`). The rest
 * is set here, with defaults that work on a developer's machine.
 */
export const settings = {
  appType: (import.meta.env.VITE_APP_TYPE ?? 'stavora') as AppType,
  appOS: (import.meta.env.VITE_APP_OS ?? 'browserapp') as AppOS,

  /** Hosts where the app uses its own origin as the server, on any system. */
  developerHosts: ['localhost', '127.0.0.1', '10.0.2.2'],
  /** Servers of the phone builds. */
  apiBases: {
    android: 'https://app.stavora.example/',
    ios: 'https://app.plenora.example/',
  },
  /** Hosts that serve another edition of the app to browsers. */
  editionHosts: {
    'app.salvora.example': 'salvora',
    'app.plenora.example': 'plenora',
  } as Partial<Record<string, AppType>>,

  /** Links to this domain open without a warning, since it belongs to the service. */
  serviceDomain: 'stavora.example',
  storePackageId: {
    stavora: 'example.stavora.app',
    plenora: 'example.plenora.app',
    salvora: 'example.salvora.app',
    vemla: 'example.vemla.app',
  } as Record<AppType, string>,
  appStoreHost: 'apps.apple.com',
  appStoreId: { stavora: '', plenora: '', salvora: '', vemla: '' } as Record<AppType, string>,
  /** Task categories whose checklists begin with the answers of the previous task. */
  continuedCategories: ['4294967323', '19580755902473', '19580755902469'],
}
