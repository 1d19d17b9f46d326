import { lang } from '@/i18n/lang.ts'
import type { Badge } from '@/ui/badges.ts'

/** Status of a version that isn't published: it is waiting for approval, or was declined. */
export const approvalBadge = (isWaiting: boolean): Badge =>
  isWaiting
    ? { text: lang.t('Waiting for approval', 'handbook'), tone: 'soon' }
    : { text: lang.t('Declined', 'handbook'), tone: 'late' }
