import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { ImportAnswer } from '@api/posts/articles.ts'

/** Returns a summary of an import, with one line for each kind of result. */
function linesOf({ created, changed = 0, waiting, missing, left = [], inactive = 0 }: ImportAnswer): string[] {
  const lines = [
    created > 0 && lang.tn('1 new article.', '%count new articles.', created, 'handbook', { '%count': created }),
    changed > 0 &&
      lang.tn('1 article has a new version.', '%count articles have a new version.', changed, 'handbook', {
        '%count': changed,
      }),
    waiting > 0 &&
      lang.tn('1 of them is waiting for approval.', '%count of them are waiting for approval.', waiting, 'handbook', {
        '%count': waiting,
      }),
    missing > 0 &&
      lang.tn(
        '%count picture could not be loaded. There is a link instead.',
        '%count pictures could not be loaded. There are links instead.',
        missing,
        'handbook',
        { '%count': missing },
      ),
    inactive > 0 &&
      lang.tn(
        '1 article is no longer in the wiki, so it’s inactive.',
        '%count articles are no longer in the wiki, so they’re inactive.',
        inactive,
        'handbook',
        { '%count': inactive },
      ),
    left.length > 0 &&
      lang.t(
        'These weren’t updated because they have changes waiting, you can’t edit them, or they’re too long: %names',
        'handbook',
        { '%names': lang.list(left) },
      ),
  ].filter(line => line !== false)
  return lines.length ? lines : [lang.t('Nothing has changed.', 'handbook')]
}

export const showImportResult = (answer: ImportAnswer) =>
  confirmModal.showMessage({
    headline: lang.t('Import finished', 'handbook'),
    description: linesOf(answer).map(content => ({ content })),
  })
