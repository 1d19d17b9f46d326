import { errorText, isNetworkError } from '@/core/requests/errors.ts'
import { RequestError } from '@/core/requests/request.ts'
import { pendingChanges, type PendingFiles } from '@/core/offline/pendingChanges.ts'
import { lang } from '@/i18n/lang.ts'
import type { CommentRecord, CommentThread } from '@api/entries/comments.ts'
import { computed, getCurrentScope, onScopeDispose, ref } from 'vue'
import { queueFiles } from '../uploads/uploadQueuedFiles.ts'
import { toCommentRecord, type CommentRequest } from './commentsApi.ts'
import { useCommentContent, type CommentContext } from './useCommentContent.ts'

export interface CommentForm extends CommentContext {
  thread: () => CommentThread | undefined
  plain?: boolean
  /** Called after the comment was sent or queued. `comment` is undefined if it was queued. */
  sent: (comment?: CommentRecord) => void
}

const emptyComment = '<p></p>'

/** How long to wait for uploads, in milliseconds. A photo takes that long in a hotel's Wi-Fi. */
const uploadTimeoutMs = 10_000

function errorTextOf(failure: unknown): string {
  const hint = lang.t('Your comment is saved here. Try sending it again later.', 'comments')
  return isNetworkError(failure) ? `${errorText(failure)} – ${hint}` : errorText(failure)
}

/**
 * The form for one comment.
 *
 * - Its text is in one place only: in this form while the user writes, then in the queue of pending changes. An error
 *   brings it back.
 * - Its files get some time to finish uploading. Files that only lack a connection are queued with the comment. If
 *   others are missing, the user decides whether to send the comment without them.
 */
export function useCommentForm({ thread, plain = false, sent, ...place }: CommentForm) {
  const { api, shown, reply } = place
  const edited = shown()
  /** Whether the comment is being sent. This continues if the form is closed. */
  const isSending = ref(false)
  /** Whether the comment is waiting for its uploads. */
  const isUploading = ref(false)
  const content = useCommentContent(place, isSending)
  const { text, uploadApi, error, isFilled, isUnsaved, clear } = content

  function createRequest(): CommentRequest {
    const emptyText = plain ? '' : emptyComment
    return {
      text: text.value || emptyText,
      contentType: plain ? 'text/plain' : 'text/html',
      threadID: thread()?.ID || null,
      commentID: edited?.ID,
      reply,
      // The server adds the files that were uploaded with this ticket.
      ticket: uploadApi.value.ticket ?? undefined,
    }
  }

  /** Sends the comment. `pendingFiles` are not uploaded yet. Returns undefined if the comment is still queued. */
  async function send(pendingFiles: File[]): Promise<CommentRecord | undefined> {
    let queuedFiles: PendingFiles | undefined
    if (pendingFiles.length) queuedFiles = await queueFiles(uploadApi.value, pendingFiles)
    else await uploadApi.value.removeDeleted()

    const request = createRequest()
    const fileCount = uploadApi.value.uploaded.length + pendingFiles.length
    const pendingResponse = api().send(request, fileCount, queuedFiles)
    // The queue has stored the comment, so the form no longer has to.
    content.markQueued(pendingFiles)

    const response = await pendingResponse
    if (!response?.comment) return undefined
    return toCommentRecord(request, response.comment, edited, uploadApi.value.uploaded)
  }

  async function submit(pendingFiles: File[]) {
    content.store()
    isSending.value = true
    error.value = ''
    try {
      const record = await send(pendingFiles)
      clear()
      sent(record)
    } catch (failure) {
      // 410: the server has deleted the uploaded files, since it doesn't keep them forever.
      if (failure instanceof RequestError && failure.status === 410) uploadApi.value = api().fetchUploadApi(edited)
      void uploadApi.value.uploadAll(pendingFiles.filter(file => !uploadApi.value.files().includes(file)))
      error.value = errorTextOf(failure)
    }
    isSending.value = false
    content.store()
  }

  const form = getCurrentScope()
  /** Sends the comment after its uploads. If files are missing, asks the user first. */
  async function comment() {
    if (isSending.value || isUploading.value) return
    if (!uploadApi.value.uploadIsReady()) {
      isUploading.value = true
      await uploadApi.value.settled(uploadTimeoutMs)
      isUploading.value = false
      // Don't send the comment if the user has left the form or discarded the text meanwhile.
      if (!form?.active || !isUnsaved()) return
    }

    const { uploading, stalledFiles, notReadyAlert } = uploadApi.value
    // These files only lack a connection, so they are queued with the comment. Any others would be missing.
    const pendingFiles = stalledFiles()
    const areFilesMissing = pendingFiles.length < uploading.length
    if (areFilesMissing) {
      await notReadyAlert(() => submit(pendingFiles))
    } else if (pendingFiles.length || isFilled()) {
      await submit(pendingFiles)
    }
  }

  // If the form is closed while sending, the listeners of `pendingChanges.onResult()` get the result.
  onScopeDispose(() => isSending.value && pendingChanges.leavePage(api().name))

  const sending = computed(() => isSending.value || isUploading.value)
  return { text, uploadApi, sending, error, comment, clear, isUnsaved }
}
