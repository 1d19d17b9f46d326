import { hasValue } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { AttachmentRecord } from '@api/entries/attachments.ts'
import type { UploadProgress } from './uploadQueue.ts'

/** Files that a form has shown are gone: with their entry, or since nobody has touched the form for so long. */
export function tellForgotten(files: AttachmentRecord[], isFormOld = false) {
  const names = files.filter(file => !hasValue(file.hidden)).map(({ title }) => title)
  if (!names.length) return
  void confirmModal.tell({
    headline: lang.t('Please add these files once more', 'attachments'),
    text: isFormOld
      ? lang.t('This form was open for so long that these files are gone: %names', 'attachments', {
          '%names': lang.list(names),
        })
      : lang.list(names),
    bold: names,
  })
}

/** A full phone keeps words, and no photos. */
export const tellLost = () =>
  void confirmModal.tell({
    headline: lang.t('Attachments', 'attachments'),
    text: lang.t('A photo is no longer on this device. Please take it again.', 'checklist'),
  })

export interface MissingWords {
  text: string
  /** What the button says that goes on without the files. */
  ignore: string
}

interface Ways {
  retry(file: UploadProgress): void
  /** Goes on without the files that aren't there yet. */
  submit?(): unknown
}

/** Somebody wants to save while files are still on their way. Waiting is the advice, or another attempt. */
export async function askAboutMissing(
  uploading: UploadProgress[],
  { retry, submit }: Ways,
  words: Partial<MissingWords> = {},
) {
  const failed = uploading.filter(({ state }) => state === 'failed')
  const isStuck = failed.length === uploading.length
  const lost = isStuck ? failed.filter(({ refused }) => !refused) : []
  const advice = lost.length
    ? { id: 'again' as const, text: lang.t('Try again', 'attachments') }
    : { id: 'wait' as const, text: isStuck ? lang.t('Cancel', 'attachments') : lang.t('Wait', 'attachments') }
  const usualText = isStuck
    ? lang.t('At least one file could not be uploaded. If you submit now, it will not be attached.', 'attachments')
    : lang.t(
        'At least one upload is not completed. If you submit before it is finished the file will not be attached.',
        'attachments',
      )
  const ignore = {
    id: 'ignore' as const,
    text: words.ignore ?? lang.t('Submit anyway', 'attachments'),
    kind: 'danger' as const,
  }
  const answer = await confirmModal.ask({
    headline: isStuck ? lang.t('Upload failed', 'attachments') : lang.t('Upload not completed', 'attachments'),
    text: words.text ?? usualText,
    buttons: [...(submit ? [ignore] : []), { ...advice, kind: 'primary' }],
  })
  if (answer === 'ignore') await submit?.()
  if (answer === 'again') lost.forEach(retry)
}
