import { lang } from '@/i18n/lang.ts'
import type { CommentRecord } from '@api/entries/comments.ts'
import type { Id } from '@api/common.ts'
import { computed, onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'
import { intentHandler } from '../form/intentHandler.ts'
import { leaveGuard } from '../leaveGuard.ts'
import { storeInTime } from '../unsent/unsentText.ts'
import type { CommentApi } from './commentsApi.ts'
import { isEmptyText } from './commentText.ts'
import { unsentFiles } from '../unsent/unsentFiles.ts'

export interface CommentPlace {
  api: () => CommentApi
  /** The comment that is changed, as it is shown by now. */
  shown: () => CommentRecord | undefined
  /** The comment that is answered. */
  reply?: Id
  /** What the text begins with. */
  start?: string
}

const leaveWords = (mayKeep: boolean) => ({
  headline: lang.t('Unsaved comment', 'comments'),
  text: [
    lang.t('You have an unsaved comment. Do you really want to leave this site and discard your comment?', 'comments'),
    mayKeep
      ? lang.t(
          'You can also save a draft and continue later. (The draft will be saved temporarily on this device and cannot be continued on another device)',
          'comments',
        )
      : '',
  ].join(' '),
  stay: lang.t('Cancel', 'comments'),
})

/**
 * What stands in the form of a comment: its words and files. They lie on this device, too, until she sends them or gives them
 * up. While they are on their way they are no business of this form: nothing is kept, lost or renewed here.
 */
export function useCommentContent({ api, shown, reply, start = '' }: CommentPlace, isOnItsWay: Readonly<Ref<boolean>>) {
  const edited = shown()
  const draft = api().draftOf({ reply, edited: edited?.ID })
  const kept = draft.getState()
  /** What stands there without her changes. */
  const original = ref(edited ? api().latestText(edited) : start)
  const text = ref(draft.getText() || original.value)
  const uploadApi = shallowRef(api().fetchUploadApi(edited, kept?.ticket ? kept : undefined))
  /** Why it was not sent. */
  const error = ref('')
  if (!edited && !reply) void intentHandler.offerForComment(() => uploadApi.value)

  const hasWords = computed(() => !isEmptyText(text.value))
  const hasFiles = computed(() => uploadApi.value.uploaded.length > uploadApi.value.deleted.length)
  const hasOwnWords = computed(() => hasWords.value && text.value !== original.value)
  const hasOwnFiles = computed(() => {
    const { ticket, uploadIsReady } = uploadApi.value
    return !uploadIsReady() || (edited ? ticket !== null : hasFiles.value)
  })
  const isUnsaved = () => !isOnItsWay.value && (hasOwnWords.value || hasOwnFiles.value)

  function store() {
    storeSoon.cancel()
    if (isOnItsWay.value) return
    const { ticket, uploaded } = uploadApi.value
    draft.set(hasOwnWords.value ? text.value : '', { ticket, uploaded })
  }
  /** What is on its way would join the files later, when nobody sees it. */
  const cancelUploads = () => uploadApi.value.uploading.forEach(uploadApi.value.cancelUpload)
  onScopeDispose(cancelUploads)
  const areFilesKept = unsentFiles.keep(draft.key, () => uploadApi.value)
  const storeSoon = storeInTime([text, () => uploadApi.value.uploaded, () => uploadApi.value.ticket], store)

  function clear() {
    cancelUploads()
    uploadApi.value = api().fetchUploadApi(edited)
    text.value = original.value
    error.value = ''
    storeSoon.cancel()
    draft.remove()
  }

  /** What the device remembers of a comment may be older than what its author has made of it elsewhere. */
  function takeFresh(fresh?: CommentRecord) {
    if (!fresh || isOnItsWay.value) return
    const latest = api().latestText(fresh)
    if (latest === original.value) return
    const isTouched = isUnsaved()
    original.value = latest
    if (isTouched) return
    text.value = latest
    uploadApi.value = api().fetchUploadApi(fresh)
  }
  watch(shown, takeFresh)

  async function saveDraft(): Promise<boolean> {
    let isAgreed = uploadApi.value.uploadIsReady() || (await areFilesKept())
    if (!isAgreed) {
      await uploadApi.value.notReadyAlert(() => (isAgreed = true), {
        text: lang.t('At least one file has not been uploaded yet. It will be missing from the draft.', 'attachments'),
        ignore: lang.t('Save without it', 'attachments'),
      })
    }
    if (isAgreed) store()
    return isAgreed
  }
  leaveGuard.arm({
    isUnsaved,
    words: () => leaveWords(!edited && !reply),
    saveDraft: edited || reply ? undefined : saveDraft,
    discard: clear,
  })

  return {
    text,
    uploadApi,
    error,
    isFilled: () => hasWords.value || hasFiles.value,
    isUnsaved,
    store,
    clear,
    /** It waits for the server among other changes now, with the files that go `along`. */
    handOver(along: File[]) {
      draft.remove()
      if (along.length) cancelUploads()
    },
  }
}
