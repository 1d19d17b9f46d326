import { events } from '@/core/events.ts'
import { filesShared } from '@/device/sharedFiles.ts'
import { router } from '@/core/pages/router.ts'
import { lang } from '@/i18n/lang.ts'
import { choose } from '@/ui/dialogs/choose.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { chooseForm, createOffers } from '@/ui/create/createOffers.ts'
import { onScopeDispose, shallowRef, watchEffect } from 'vue'
import { formCopies } from '../drafts/formCopies.ts'
import { addressOf } from '../drafts/useFormCopy.ts'
import type { UploadApi } from '../uploads/uploads.ts'

/** Files that somebody shared from another app. They wait until a form takes them. */
const waiting = shallowRef<File[]>([])

events.on('renewing', event => waiting.value.length && event.preventDefault())

/** The open forms, the latest last. */
const forms: (() => UploadApi | undefined)[] = []

const tell = (text: string) => confirmModal.tell({ headline: lang.t('Shared file', 'mobileApp'), text })

/** There she can choose them once more, and they need no room here. */
const tellLost = () =>
  void confirmModal.tell({
    headline: lang.t('Upload failed', 'attachments'),
    text: lang.t('Please go to the entry, where you want to add the file.', 'mobileApp'),
  })

/** Some pages have several forms for comments. */
let isAsking = false
let isChoosing = false

async function chooseUse() {
  isChoosing = true
  // To hand over a file, phones begin the app anew: whoever was writing goes on with it.
  const begun = formCopies.waiting.findLast(({ sent }) => !sent)
  const use = await choose(
    lang.t('Use shared file in:', 'checklist'),
    [
      ...(begun
        ? [
            {
              value: 'begun',
              text: lang.t('Go on with “%title”', 'templates', {
                '%title': begun.title || lang.t('Untitled', 'templates'),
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
  if (use === 'begun') return void router.push(addressOf(begun!))
  if (use === 'new') {
    const form = await chooseForm(createOffers.flatMap(offer => offer()))
    if (form) await router.push(form)
    else intentHandler.clearIntent()
    return
  }
  await tell(
    use === 'comment'
      ? lang.t('Please go to the entry, where you want to add the file.', 'mobileApp')
      : lang.t('Please go to the entry, where you want to add the file and edit it.', 'mobileApp'),
  )
}

export const intentHandler = {
  /** Hears of shared files from now on. */
  init: () =>
    filesShared(files => {
      if (!files.length) return void tell(lang.t('You can only share files.', 'mobileApp'))
      waiting.value = [...waiting.value, ...files]
      if (!isChoosing && !forms.some(form => form())) void chooseUse()
    }, tellLost),
  clearIntent: () => void (waiting.value = []),
  /** What is shared goes to this form while it is open. It may not know its files yet. */
  bindUploadApi(form: () => UploadApi | undefined) {
    forms.push(form)
    onScopeDispose(() => forms.splice(forms.indexOf(form), 1))
    watchEffect(() => {
      const uploadApi = form()
      const files = waiting.value
      if (!uploadApi || !files.length || forms.at(-1) !== form) return
      intentHandler.clearIntent()
      void uploadApi.uploadAll(files)
    })
  },
  /** The form for comments stands below every entry, so it asks first. */
  async offerForComment(uploadApi: () => UploadApi) {
    if (!waiting.value.length || isAsking) return
    isAsking = true
    const answer = await confirmModal.ask({
      headline: lang.t('Share file in comments?', 'comments'),
      buttons: [
        { id: 'no', text: lang.t('No', 'comments') },
        { id: 'cancel', text: lang.t('Discard', 'comments') },
        { id: 'yes', text: lang.t('Yes', 'comments'), kind: 'primary' },
      ],
    })
    isAsking = false
    const files = waiting.value
    if (answer === 'yes' || answer === 'cancel') intentHandler.clearIntent()
    if (answer === 'yes') void uploadApi().uploadAll(files)
  },
}
