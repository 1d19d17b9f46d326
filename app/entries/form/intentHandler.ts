import { events } from '@/core/events.ts'
import { onFilesShared } from '@/device/sharedFiles.ts'
import { router } from '@/core/pages/router.ts'
import { lang } from '@/i18n/lang.ts'
import { chooseOption } from '@/ui/dialogs/chooseOption.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { chooseForm, createOffers } from '@/ui/create/createOffers.ts'
import { onScopeDispose, shallowRef, watchEffect } from 'vue'
import { localDrafts } from '../drafts/localDrafts.ts'
import { addressOf } from '../drafts/useLocalDraft.ts'
import type { UploadApi } from '../uploads/uploads.ts'

/** Files shared by another app that no form has taken yet. */
const sharedFiles = shallowRef<File[]>([])

events.on('renewing', event => sharedFiles.value.length && event.preventDefault())

/** Upload sessions of the open forms, in the order of opening. */
const forms: (() => UploadApi | undefined)[] = []

const showMessage = (text: string) => confirmModal.showMessage({ headline: lang.t('Shared file', 'mobileApp'), text })

/** Tells the user that shared files were not added. They aren't stored, since the user can share them again. */
const tellLost = () =>
  void confirmModal.showMessage({
    headline: lang.t('Upload failed', 'attachments'),
    text: lang.t('Please go to the entry, where you want to add the file.', 'mobileApp'),
  })

/** Whether a comment form is asking. Some pages have several, but only one may ask. */
let isCommentFormAsking = false
let isChoosing = false

async function chooseUse() {
  isChoosing = true
  // Phones may restart the app when the user shares a file. Offer the draft that they were writing before.
  const draft = localDrafts.waiting.findLast(({ sent }) => !sent)
  const use = await chooseOption(
    lang.t('Use shared file in:', 'checklist'),
    [
      ...(draft
        ? [
            {
              value: 'begun',
              text: lang.t('Go on with “%title”', 'templates', {
                '%title': draft.title || lang.t('Untitled', 'templates'),
              }),
            },
          ]
        : []),
      { value: 'new', text: lang.t('New entry', 'mobileApp') },
      { value: 'comment', text: lang.t('Comment', 'mobileApp') },
      { value: 'existing', text: lang.t('Existing entry', 'mobileApp') },
    ],
    { lasts: true },
  )
  isChoosing = false
  if (!use) return intentHandler.clearIntent()
  if (use === 'begun') return void router.push(addressOf(draft!))
  if (use === 'new') {
    const form = await chooseForm(createOffers.flatMap(offer => offer()))
    if (form) await router.push(form)
    else intentHandler.clearIntent()
    return
  }
  await showMessage(
    use === 'comment'
      ? lang.t('Please go to the entry, where you want to add the file.', 'mobileApp')
      : lang.t('Please go to the entry, where you want to add the file and edit it.', 'mobileApp'),
  )
}

export const intentHandler = {
  /** Subscribes to files that other apps share with this one. */
  init: () =>
    onFilesShared(files => {
      if (!files.length) return void showMessage(lang.t('You can only share files.', 'mobileApp'))
      sharedFiles.value = [...sharedFiles.value, ...files]
      if (!isChoosing && !forms.some(form => form())) void chooseUse()
    }, tellLost),
  clearIntent: () => void (sharedFiles.value = []),
  /** Sends shared files to this form while it is open. `form` returns undefined until its files are loaded. */
  bindUploadApi(form: () => UploadApi | undefined) {
    forms.push(form)
    onScopeDispose(() => forms.splice(forms.indexOf(form), 1))
    watchEffect(() => {
      const uploadApi = form()
      const files = sharedFiles.value
      if (!uploadApi || !files.length || forms.at(-1) !== form) return
      intentHandler.clearIntent()
      void uploadApi.uploadAll(files)
    })
  },
  /** Offers to add shared files to a comment. Asks first, since every entry has a comment form. */
  async offerForComment(getUploadApi: () => UploadApi) {
    if (!sharedFiles.value.length || isCommentFormAsking) return
    isCommentFormAsking = true
    const answer = await confirmModal.ask({
      headline: lang.t('Share file in comments?', 'comments'),
      buttons: [
        { id: 'no', text: lang.t('No', 'comments') },
        { id: 'discard', text: lang.t('Discard', 'comments') },
        { id: 'yes', text: lang.t('Yes', 'comments'), kind: 'primary' },
      ],
    })
    isCommentFormAsking = false

    // After "No", the files can still be added to another entry.
    if (answer === 'discard') intentHandler.clearIntent()
    if (answer === 'yes') {
      const files = sharedFiles.value
      intentHandler.clearIntent()
      void getUploadApi().uploadAll(files)
    }
  },
}
