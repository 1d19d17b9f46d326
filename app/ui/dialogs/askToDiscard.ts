import { lang } from '@/i18n/lang.ts'
import { confirmModal } from './confirmModal.ts'

/** Whether she means it: `content` is what would be lost. */
export const askToDiscard = (content: string) =>
  confirmModal.ask({
    headline: lang.t('Discard', 'checklist'),
    text: content,
    yes: lang.t('Discard', 'checklist'),
    danger: true,
  })
