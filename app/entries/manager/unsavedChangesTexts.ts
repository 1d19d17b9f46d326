import type { LeaveTexts } from '@/entries/leaveGuard.ts'
import { lang } from '@/i18n/lang.ts'

export const unsavedChangesTexts = (): Partial<LeaveTexts> => ({
  headline: lang.t('Discard changes?', 'tasks'),
  text: lang.t('What you have changed here is not saved yet.', 'tasks'),
})
