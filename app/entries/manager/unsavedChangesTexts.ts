import type { LeaveTexts } from '@/entries/leaveGuard.ts'
import { lang } from '@/i18n/lang.ts'

export const unsavedChangesTexts = (): Partial<LeaveTexts> => ({
  headline: lang.t('Discard changes?', 'tasks'),
  text: lang.t('You have unsaved changes.', 'tasks'),
})
