import type { LeaveWords } from '@/entries/leaveGuard.ts'
import { lang } from '@/i18n/lang.ts'

export const unsavedWords = (): Partial<LeaveWords> => ({
  headline: lang.t('Discard changes?', 'tasks'),
  text: lang.t('What you have changed here is not saved yet.', 'tasks'),
})
