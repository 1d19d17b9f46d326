import { waitingChanges } from '@/core/waiting/waitingChanges.ts'
import { lang } from '@/i18n/lang.ts'
import type { Mark } from './marks.ts'

/** Label for a row with changes that the server doesn't have yet. */
export const unsentMarks = (about: string): Mark[] =>
  waitingChanges.about(about).length ? [{ text: lang.t('Not sent yet', 'templates'), tone: 'soon' }] : []
