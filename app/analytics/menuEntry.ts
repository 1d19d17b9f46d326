import { lang } from '@/i18n/lang.ts'
import type { SideMenuEntry } from '@/ui/frame/sideMenu.ts'
import { figures } from './openFigures.ts'

/** For whoever may see any figures. */
export const analyticsEntry = (): SideMenuEntry[] =>
  figures.hasSome() ? [{ url: 'analytics', title: lang.t('Analytics', 'header'), iconType: 'analytics' }] : []
