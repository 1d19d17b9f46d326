import { lang } from '@/i18n/lang.ts'
import type { SideMenuEntry } from '@/ui/layout/sideMenu.ts'
import { analyticsAccess } from './analyticsAccess.ts'

/** The menu item for analytics. Only users who may see any metrics have it. */
export const analyticsEntry = (): SideMenuEntry[] =>
  analyticsAccess.hasSome() ? [{ url: 'analytics', title: lang.t('Analytics', 'header'), iconType: 'analytics' }] : []
