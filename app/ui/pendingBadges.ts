import { pendingChanges } from '@/core/offline/pendingChanges.ts'
import { lang } from '@/i18n/lang.ts'
import type { Badge } from './badges.ts'

/** Label for a row with changes that the server doesn't have yet. */
export const pendingBadges = (about: string): Badge[] =>
  pendingChanges.ofPage(about).length ? [{ text: lang.t('Not sent yet', 'templates'), tone: 'soon' }] : []
