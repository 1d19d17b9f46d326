import { answerOf } from '@/core/requests/refusal.ts'
import { headlineOf, takeText } from '@/entries/conflicts/conflictTexts.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { EditConflict } from '@api/entries/templates.ts'

/**
 * For what is saved as a whole: where somebody else was faster, either her words hold or those of the other, which come as
 * `theirs`. Nothing for her who wants to think about it; any other failure is thrown on.
 */
export async function askWhose(failure: unknown, theirs = ''): Promise<'mine' | 'theirs' | undefined> {
  const conflict = answerOf<EditConflict>(failure)
  if (!conflict.changedBy) throw failure
  const choice = await confirmModal.ask({
    headline: headlineOf(conflict),
    text: theirs,
    buttons: [
      { id: 'cancel', text: lang.t('Cancel', 'tasks') },
      { id: 'theirs', text: takeText(conflict) },
      { id: 'mine', text: lang.t('Keep mine', 'templates'), kind: 'primary' },
    ],
  })
  return choice === 'mine' || choice === 'theirs' ? choice : undefined
}
