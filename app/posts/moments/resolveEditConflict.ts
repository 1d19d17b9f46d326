import { errorBody } from '@/core/requests/errors.ts'
import { headlineOf, takeText } from '@/entries/conflicts/conflictTexts.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { EditConflict } from '@api/entries/templates.ts'

/**
 * Asks the user how to resolve an edit conflict, for entries that can't be merged. `theirText` is the text of the
 * other version. Returns undefined if the user cancels, and rethrows other errors.
 */
export async function resolveEditConflict(failure: unknown, theirText = ''): Promise<'mine' | 'theirs' | undefined> {
  const conflict = errorBody<EditConflict>(failure)
  if (!conflict.changedBy) throw failure
  const choice = await confirmModal.ask({
    headline: headlineOf(conflict),
    text: theirText,
    buttons: [
      { id: 'cancel', text: lang.t('Cancel', 'tasks') },
      { id: 'theirs', text: takeText(conflict) },
      { id: 'mine', text: lang.t('Keep mine', 'templates'), kind: 'primary' },
    ],
  })
  return choice === 'mine' || choice === 'theirs' ? choice : undefined
}
