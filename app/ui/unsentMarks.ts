import { waitingChanges } from '@/core/waiting/waitingChanges.ts'
import { lang } from '@/i18n/lang.ts'
import type { Mark } from './marks.ts'

/** In a row: what was done with it here has not reached the hotel. */
export const unsentMarks = (about: string): Mark[] =>
  waitingChanges.about(about).length ? [{ text: lang.t('Not sent yet', 'templates'), tone: 'soon' }] : []
