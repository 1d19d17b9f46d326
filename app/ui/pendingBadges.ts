import { pendingChanges } from '@/core/offline/pendingChanges.ts'
import { lang } from '@/i18n/lang.ts'
import type { Badge } from './badges.ts'

/** Returns a badge for a row if some of its changes haven't been sent to the server yet. */
export const pendingBadges = (about: string): Badge[] =>
  pendingChanges.ofPage(about).length ? [{ text: lang.t('Not sent yet', 'templates'), tone: 'soon' }] : []
