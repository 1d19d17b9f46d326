import { lang } from '@/i18n/lang.ts'
import { confirmModal } from './confirmModal.ts'

/** Asks the user to confirm that something will be lost. `content` says what. */
export const askToDiscard = (content: string) =>
  confirmModal.ask({
    headline: lang.t('Discard', 'checklist'),
    text: content,
    yes: lang.t('Discard', 'checklist'),
    danger: true,
  })
