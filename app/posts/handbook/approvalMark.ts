import { lang } from '@/i18n/lang.ts'
import type { Mark } from '@/ui/marks.ts'

/** What is not in force says so: it waits, or was declined. */
export const approvalMark = (isWaiting: boolean): Mark =>
  isWaiting
    ? { text: lang.t('Waiting for approval', 'handbook'), tone: 'soon' }
    : { text: lang.t('Declined', 'handbook'), tone: 'late' }
