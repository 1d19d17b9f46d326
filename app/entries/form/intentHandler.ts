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
const showLostFiles = () =>
  void confirmModal.showMessage({
    headline: lang.t('Upload failed', 'attachments'),
    text: lang.t('Please go to the entry, where you want to add the file.', 'mobileApp'),
  })

/** Whether a comment form is asking. Some pages have several, but only one may ask. */
let isCommentFormAsking = false
let isChoosing = false

/** Asks where to add the shared files, and opens the form, or says how to get there. */
async function chooseUse() {
  // Phones may restart the app when the user shares a file. Offer the draft that they were writing before.
  const draft = localDrafts.waiting.findLast(({ sent }) => !sent)
  const options = [
    { value: 'new', text: lang.t('New entry', 'mobileApp') },
    { value: 'comment', text: lang.t('Comment', 'mobileApp') },
    { value: 'existing', text: lang.t('Existing entry', 'mobileApp') },
  ]
  if (draft) {
    const title = draft.title || lang.t('Untitled', 'templates')
    options.unshift({ value: 'draft', text: lang.t('Continue with “%title”', 'templates', { '%title': title }) })
  }
  isChoosing = true
  const use = await chooseOption(lang.t('Use shared file in:', 'checklist'), options, { lasts: true })
  isChoosing = false

  switch (use) {
    case 'draft':
      return void router.push(addressOf(draft!))
    case 'new':
      return openNewForm()
    case 'comment':
      return showMessage(lang.t('Please go to the entry, where you want to add the file.', 'mobileApp'))
    case 'existing':
      return showMessage(lang.t('Please go to the entry, where you want to add the file and edit it.', 'mobileApp'))
    default:
      return intentHandler.clearIntent()
  }
}

/** Lets the user choose a kind of entry, and opens its form, which then takes the shared files. */
async function openNewForm() {
  const form = await chooseForm(createOffers.flatMap(offer => offer()))
  if (form) await router.push(form)
  else intentHandler.clearIntent()
}

export const intentHandler = {
  /** Subscribes to files that other apps share with this one. */
  init: () =>
    onFilesShared(files => {
      if (!files.length) return void showMessage(lang.t('You can only share files.', 'mobileApp'))
      sharedFiles.value = [...sharedFiles.value, ...files]
      if (!isChoosing && !forms.some(form => form())) void chooseUse()
    }, showLostFiles),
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
