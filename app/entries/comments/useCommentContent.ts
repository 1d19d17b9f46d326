import { lang } from '@/i18n/lang.ts'
import type { CommentRecord } from '@api/entries/comments.ts'
import type { Id } from '@api/common.ts'
import { computed, onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'
import { intentHandler } from '../form/intentHandler.ts'
import { leaveGuard } from '../leaveGuard.ts'
import { autosave } from '../unsent/unsentText.ts'
import type { CommentApi } from './commentsApi.ts'
import { isEmptyText } from './commentText.ts'
import { unsentFiles } from '../unsent/unsentFiles.ts'

export interface CommentContext {
  api: () => CommentApi
  /** Returns the edited comment in its current state. */
  shown: () => CommentRecord | undefined
  /** The comment that is answered. */
  reply?: Id
  /** Initial text. */
  start?: string
}

/** The question before the user leaves an unsaved comment. */
function leaveTexts({ hasDraft }: { hasDraft: boolean }) {
  let text = lang.t(
    'You have an unsaved comment. Do you really want to leave this site and discard your comment?',
    'comments',
  )
  if (hasDraft) {
    const draftHint = lang.t(
      'You can also save a draft and continue later. (The draft will be saved temporarily on this device and cannot be continued on another device)',
      'comments',
    )
    text += ` ${draftHint}`
  }
  return {
    headline: lang.t('Unsaved comment', 'comments'),
    text,
    stay: lang.t('Cancel', 'comments'),
  }
}

/**
 * The text and files in a comment form. They are also stored on this device until they are sent or discarded. While the
 * comment is being sent, this form doesn't store them, and can be left without a question.
 */
export function useCommentContent(
  { api, shown, reply, start = '' }: CommentContext,
  isSending: Readonly<Ref<boolean>>,
) {
  const edited = shown()
  const isNewComment = !edited && !reply
  const draft = api().draftOf({ reply, edited: edited?.ID })
  const storedState = draft.getState()
  /** The text without the user's changes. */
  const original = ref(edited ? api().latestText(edited) : start)
  const text = ref(draft.getText() || original.value)
  const uploadApi = shallowRef(api().fetchUploadApi(edited, storedState?.ticket ? storedState : undefined))
  const error = ref('')
  if (isNewComment) void intentHandler.offerForComment(() => uploadApi.value)

  const hasText = computed(() => !isEmptyText(text.value))
  const hasFiles = computed(() => uploadApi.value.uploaded.length > uploadApi.value.deleted.length)
  const hasOwnText = computed(() => hasText.value && text.value !== original.value)
  const hasOwnFiles = computed(() => {
    const { ticket, uploadIsReady } = uploadApi.value
    if (!uploadIsReady()) return true
    // An edited comment may have had files before. There is a ticket only if the user has changed them.
    return edited ? ticket !== null : hasFiles.value
  })
  const isUnsaved = () => !isSending.value && (hasOwnText.value || hasOwnFiles.value)

  function store() {
    storeSoon.cancel()
    if (isSending.value) return
    const { ticket, uploaded } = uploadApi.value
    draft.set(hasOwnText.value ? text.value : '', { ticket, uploaded })
  }
  /**
   * Cancels unfinished uploads. Otherwise their files would be added to the comment later, without the user noticing.
   */
  const cancelUploads = () => uploadApi.value.uploading.forEach(uploadApi.value.cancelUpload)
  onScopeDispose(cancelUploads)
  const areFilesKept = unsentFiles.keep(draft.key, () => uploadApi.value)
  const storeSoon = autosave([text, () => uploadApi.value.uploaded, () => uploadApi.value.ticket], store)

  function clear() {
    cancelUploads()
    uploadApi.value = api().fetchUploadApi(edited)
    text.value = original.value
    error.value = ''
    storeSoon.cancel()
    draft.remove()
  }

  /** Updates the original text, since the comment may have been edited on another device after it was cached here. */
  function updateOriginal(reloadedComment?: CommentRecord) {
    if (!reloadedComment || isSending.value) return
    const latestText = api().latestText(reloadedComment)
    if (latestText === original.value) return

    // Check this first, since it compares the text with the original.
    const hasUserChanges = isUnsaved()
    original.value = latestText
    if (hasUserChanges) return
    text.value = latestText
    uploadApi.value = api().fetchUploadApi(reloadedComment)
  }
  watch(shown, updateOriginal)

  /** Saves the draft, and returns true. If files would be missing from it, the user may decide not to save. */
  async function saveDraft(): Promise<boolean> {
    const isComplete = uploadApi.value.uploadIsReady() || (await areFilesKept())
    const maySave = isComplete || (await confirmMissingFiles())
    if (maySave) store()
    return maySave
  }
  async function confirmMissingFiles(): Promise<boolean> {
    let isConfirmed = false
    await uploadApi.value.notReadyAlert(() => (isConfirmed = true), {
      text: lang.t('At least one file has not been uploaded yet. It will be missing from the draft.', 'attachments'),
      ignore: lang.t('Save without it', 'attachments'),
    })
    return isConfirmed
  }
  leaveGuard.arm({
    isUnsaved,
    texts: () => leaveTexts({ hasDraft: isNewComment }),
    saveDraft: isNewComment ? saveDraft : undefined,
    discard: clear,
  })

  return {
    text,
    uploadApi,
    error,
    isFilled: () => hasText.value || hasFiles.value,
    isUnsaved,
    store,
    clear,
    /** Called when the comment was added to the offline queue, with the files that still have to be uploaded. */
    markQueued(pendingFiles: File[]) {
      draft.remove()
      if (pendingFiles.length) cancelUploads()
    },
  }
}
