import { FailedReply } from '@/core/requests/reply.ts'
import { failureText, isOffline } from '@/core/requests/refusal.ts'
import { isOnline } from '@/core/requests/network.ts'
import { waitingChanges, waitingFiles } from '@/core/waiting/waitingChanges.ts'
import { lang } from '@/i18n/lang.ts'
import type { CommentRecord, CommentThread } from '@api/entries/comments.ts'
import type { Id } from '@api/common.ts'
import { computed, getCurrentScope, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { leaveGuard } from '../leaveGuard.ts'
import { intentHandler } from '../form/intentHandler.ts'
import type { UploadProgress } from '../uploads/uploadQueue.ts'
import { storeInTime } from './commentDraft.ts'
import { asSent, type CommentApi, type CommentRequest } from './commentsApi.ts'
import { isEmptyText } from './commentText.ts'
import { draftFiles } from './draftFiles.ts'

export interface CommentForm {
  api: () => CommentApi
  thread: () => CommentThread | undefined
  /** The comment that is changed, as it is shown by now. */
  shown: () => CommentRecord | undefined
  /** The comment that is answered. */
  reply?: Id
  /** What the text begins with. */
  start?: string
  plain?: boolean
  /** The comment is on the server: as much of it as is known here, or nothing where the entry shows it already. */
  sent: (comment?: CommentRecord) => void
}

const emptyComment = '<p></p>'

/** In milliseconds. So long a phone needs for a photo in the Wi-Fi of a hotel. */
const patience = 10_000

function reasonOf(failure: unknown): string {
  const kept = lang.t('Your comment is kept here: send it again later.', 'comments')
  return isOffline(failure) ? `${failureText(failure)} – ${kept}` : failureText(failure)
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
 * Writing one comment. Its words are in one place: in this form and its draft on the device while she writes, and once they
 * are sent among the changes that wait for the server's answer. Only a refusal brings them back.
 */
export function useCommentForm({ api, thread, shown, reply, start = '', plain = false, sent }: CommentForm) {
  const edited = shown()
  const draft = api().draftOf({ reply, edited: edited?.ID })
  const original = shallowRef(edited ? api().latestText(edited) : start)
  const kept = draft.getState()
  const text = ref(draft.getText() || original.value)
  const uploadApi = shallowRef(
    api().fetchUploadApi(edited, kept?.ticket ? { ...kept, ticket: kept.ticket } : undefined),
  )
  if (!edited && !reply) void intentHandler.offerForComment(() => uploadApi.value)
  /** On its way: it arrives without this form. */
  const sending = ref(false)
  /** It follows its photos. */
  const isWaiting = ref(false)
  const error = ref('')

  const files = computed(() => uploadApi.value.uploaded)
  const isAnyFile = computed(() => files.value.length > uploadApi.value.deleted.length)

  const hasText = computed(() => !isEmptyText(text.value) && text.value !== original.value)
  const isFilled = computed(() => !isEmptyText(text.value) || isAnyFile.value)
  const hasFiles = computed(() => {
    const { ticket, uploadIsReady } = uploadApi.value
    return !uploadIsReady() || (edited ? ticket !== null : isAnyFile.value)
  })
  /** Whether it would be lost with this form. */
  const isUnsaved = () => !sending.value && (hasText.value || hasFiles.value)

  function store() {
    storeSoon.cancel()
    if (sending.value) return
    const { ticket } = uploadApi.value
    draft.set(hasText.value ? text.value : '', { ticket, uploaded: files.value })
  }
  /** What is on its way would join the files later, when nobody sees it. */
  const cancelUploads = () => uploadApi.value.uploading.forEach(uploadApi.value.cancelUpload)
  onScopeDispose(cancelUploads)
  const areFilesKept = draftFiles.keep(draft.key, () => uploadApi.value)
  const storeSoon = storeInTime([text, files, () => uploadApi.value.ticket], store)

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
    if (!fresh || sending.value) return
    const latest = api().latestText(fresh)
    if (latest === original.value) return
    const isTouched = isUnsaved()
    original.value = latest
    if (isTouched) return
    text.value = latest
    uploadApi.value = api().fetchUploadApi(fresh)
  }
  watch(shown, takeFresh)

  /** Without a connection it waits together with the files that wait for one. */
  async function submit(along: File[] = []) {
    store()
    sending.value = true
    error.value = ''
    try {
      const { path, subject, deleted, removeMultiple, removeDeleted } = uploadApi.value
      // What the server may have of those that go along is meant to be there.
      await (along.length ? removeMultiple(deleted.map(({ ID }) => ID)) : removeDeleted())
      const { ticket } = uploadApi.value
      const request: CommentRequest = {
        text: text.value || (plain ? '' : emptyComment),
        contentType: plain ? 'text/plain' : 'text/html',
        threadID: thread()?.ID || null,
        ...(edited && { commentID: edited.ID }),
        ...(ticket && { ticket }),
        ...(reply && { reply }),
      }
      const kept = await Promise.all(along.map(waitingFiles.put))
      const shown = files.value.map(({ index }) => index)
      const waiting = kept.length ? { path, subject, kept, ...(ticket && { ticket, shown }) } : undefined
      const asked = api().send(request, files.value.length + along.length, waiting)
      draft.remove()
      if (along.length) cancelUploads()
      const answer = await asked
      const record = answer?.comment && asSent(request, answer.comment, edited, files.value)
      clear()
      sent(record)
    } catch (failure) {
      // The server keeps files for a week only.
      if (failure instanceof FailedReply && failure.status === 410) uploadApi.value = api().fetchUploadApi(edited)
      void uploadApi.value.uploadAll(along.filter(file => !uploadApi.value.files().includes(file)))
      error.value = reasonOf(failure)
    }
    sending.value = false
    store()
  }

  const form = getCurrentScope()
  async function comment() {
    if (sending.value || isWaiting.value) return
    const before = new Map<UploadProgress, number>()
    if (!uploadApi.value.uploadIsReady()) {
      isWaiting.value = true
      await uploadApi.value.settled(patience / 2)
      for (const one of uploadApi.value.uploading) before.set(one, one.progress)
      await uploadApi.value.settled(patience / 2)
      isWaiting.value = false
      // She has left it meanwhile, or given it up.
      if (!form?.active || !isUnsaved()) return
    }
    const { uploading, notReadyAlert } = uploadApi.value
    if (!uploading.length && !isFilled.value) return
    // On a dead line nothing fails for long, and nothing moves. What has left completely may be there.
    const isStuck = (one: UploadProgress) => one.progress < 100 && one.progress === before.get(one)
    const isDead = uploading.every(one => one.state === 'failed' || isStuck(one))
    const lacksConnection = ({ state, refused }: UploadProgress) =>
      state === 'failed' ? !isOnline.value && !refused : isDead
    const along = uploadApi.value.files().filter((_, at) => lacksConnection(uploading[at]!))
    if (along.length === uploading.length) await submit(along)
    else await notReadyAlert(() => submit(along))
  }

  async function saveDraft(): Promise<boolean> {
    let isAgreed = uploadApi.value.uploadIsReady() || (await areFilesKept())
    if (!isAgreed) {
      await uploadApi.value.notReadyAlert(() => (isAgreed = true), {
        text: lang.t('At least one file has not arrived yet. It will be missing in the draft.', 'attachments'),
        ignore: lang.t('Save without it', 'attachments'),
      })
    }
    if (isAgreed) store()
    return isAgreed
  }

  // Whoever leaves then hears elsewhere what becomes of it.
  onScopeDispose(() => sending.value && waitingChanges.leave(api().name))
  leaveGuard.arm({
    isUnsaved,
    words: () => leaveWords(!edited && !reply),
    saveDraft: edited || reply ? undefined : saveDraft,
    discard: clear,
  })

  const isBusy = computed(() => sending.value || isWaiting.value)
  return { text, uploadApi, sending: isBusy, error, comment, clear, isUnsaved }
}
