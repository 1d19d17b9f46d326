import { lang } from '@/i18n/lang.ts'
import type { ConfigOf } from '@api/dashboard/records.ts'
import { mdiLightbulbOnOutline } from '@mdi/js'
import type { ModuleKind } from '../moduleKind.ts'

const headings: Record<ConfigOf<'tippUpdate'>['type'], () => string> = {
  tipps: () => lang.t('Tips', 'dashboard'),
  updates: () => lang.t('What’s new in the app', 'home'),
  tippsAndUpdates: () => lang.t('Tips and news', 'dashboard'),
}

export const tipsKind: ModuleKind<'tippUpdate'> = {
  heading: ({ type }) => headings[type](),
  icon: () => mdiLightbulbOnOutline,
}
