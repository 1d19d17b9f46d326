import { lang } from '@/i18n/lang.ts'
import type { SideMenuEntry } from '@/ui/layout/sideMenu.ts'
import { analyticsAccess } from './analyticsAccess.ts'

/** Shown to users who can see any metrics. */
export const analyticsEntry = (): SideMenuEntry[] =>
  analyticsAccess.hasSome() ? [{ url: 'analytics', title: lang.t('Analytics', 'header'), iconType: 'analytics' }] : []
