import { hasValue } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { DialogButton } from '@/ui/dialogs/ConfirmModal.vue'
import type { AttachmentRecord } from '@api/entries/attachments.ts'
import type { UploadProgress } from './uploadQueue.ts'

/** Tells the user which files the server has deleted: with their entry, or because the form was open for too long. */
export function showDeletedFiles(files: AttachmentRecord[], isFormOld = false) {
  const visibleFiles = files.filter(file => !hasValue(file.hidden))
  if (!visibleFiles.length) return
  const names = visibleFiles.map(({ title }) => title)
  const nameList = lang.list(names)
  const explanation = lang.t('These files are gone because the form was open for too long: %names', 'attachments', {
    '%names': nameList,
  })
  void confirmModal.showMessage({
    headline: lang.t('Please add these files again', 'attachments'),
    text: isFormOld ? explanation : nameList,
    bold: names,
  })
}

/** Tells the user that a photo is lost. If the device has no space, it stores texts, but no photos. */
export const showLostPhotos = () =>
  void confirmModal.showMessage({
    headline: lang.t('Attachments', 'attachments'),
    text: lang.t('A photo is no longer on this device. Please take it again.', 'checklist'),
  })

export interface MissingFilesTexts {
  text: string
  /** Label of the button to continue without the files. */
  ignore: string
}

interface MissingFilesActions {
  retry(file: UploadProgress): void
  /** Submits the form without the missing files. */
  submit?(): unknown
}

/** Asks what to do if the user saves while files are still being uploaded. The default is to wait or retry. */
export async function askAboutMissing(
  uploading: UploadProgress[],
  { retry, submit }: MissingFilesActions,
  words: Partial<MissingFilesTexts> = {},
) {
  const hasFailed = uploading.every(({ state }) => state === 'failed')
  const { headline, text, waitLabel } = hasFailed ? failedTexts() : unfinishedTexts()
  const retryableFiles = hasFailed ? uploading.filter(({ isRejected }) => !isRejected) : []

  const buttons: DialogButton<'ignore' | 'again' | 'wait'>[] = []
  const ignoreLabel = words.ignore ?? lang.t('Submit anyway', 'attachments')
  if (submit) buttons.push({ id: 'ignore', text: ignoreLabel, kind: 'danger' })
  if (retryableFiles.length) buttons.push({ id: 'again', text: lang.t('Try again', 'attachments'), kind: 'primary' })
  else buttons.push({ id: 'wait', text: waitLabel, kind: 'primary' })

  const answer = await confirmModal.ask({ headline, text: words.text ?? text, buttons })
  if (answer === 'ignore') await submit?.()
  if (answer === 'again') retryableFiles.forEach(retry)
}

const failedTexts = () => ({
  headline: lang.t('Upload failed', 'attachments'),
  text: lang.t('At least one file could not be uploaded. If you submit now, it will not be attached.', 'attachments'),
  waitLabel: lang.t('Cancel', 'attachments'),
})

const unfinishedTexts = () => ({
  headline: lang.t('Upload not completed', 'attachments'),
  text: lang.t(
    'At least one upload is not completed. If you submit before it is finished the file will not be attached.',
    'attachments',
  ),
  waitLabel: lang.t('Wait', 'attachments'),
})
