import { makeid } from '@/core/random.ts'
import { FailedReply } from '@/core/requests/reply.ts'
import { failureText, isOffline } from '@/core/requests/refusal.ts'
import { waitingChanges } from '@/core/requests/waitingChanges.ts'
import { user } from '@/core/session/user.ts'
import { plainText, sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { CommentRecord, CommentThread } from '@api/comments.ts'
import type { Id } from '@api/common.ts'
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { leaveGuard } from '../leaveGuard.ts'
import { intentHandler } from '../uploads/intentHandler.ts'
import { storeInTime } from './commentDraft.ts'
import type { CommentApi, CommentRequest } from './commentsApi.ts'
import { isEmptyText } from './commentText.ts'

export interface CommentForm {
  api: () => CommentApi
  thread: () => CommentThread | undefined
  /** The comment that is changed. */
  edited?: CommentRecord
  /** The comment that is answered. */
  reply?: Id
  /** What the text begins with. */
  start?: string
  plain?: boolean
  /** The comment is on the server: as much of it as is known here, or nothing where the entry shows it already. */
  sent: (comment?: CommentRecord) => void
}

const emptyComment = '<p></p>'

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

/** Writing one comment: what is typed stays on the device until the server has it. */
export function useCommentForm({ api, thread, edited, reply, start = '', plain = false, sent }: CommentForm) {
  const draft = api().draftOf({ reply, edited: edited?.ID })
  const original = shallowRef(edited?.text ?? start)
  const kept = draft.getState()
  const text = ref(draft.getText() || original.value)
  const uploadApi = shallowRef(
    api().fetchUploadApi(edited, kept?.ticket ? { ...kept, ticket: kept.ticket } : undefined),
  )
  if (!edited && !reply) void intentHandler.offerForComment(() => uploadApi.value)
  const sending = ref(false)
  const error = ref('')
  /** Of a change that was sent and got no answer. */
  let key = kept?.key
  /** A new one goes its way without this form. */
  let isHandedOver = false

  const comments = computed(() => Object.values(thread()?.comments ?? {}))
  const files = computed(() => uploadApi.value.uploaded)
  const isAnyFile = computed(() => files.value.length > uploadApi.value.deleted.length)

  const hasText = computed(() => !isEmptyText(text.value) && text.value !== original.value)
  const isFilled = computed(() => !isEmptyText(text.value) || isAnyFile.value)
  const hasFiles = computed(() => {
    const { ticket, uploadIsReady } = uploadApi.value
    return !uploadIsReady() || (edited ? ticket !== null : isAnyFile.value)
  })
  const isUnsaved = () => hasText.value || hasFiles.value

  function store() {
    storeSoon.cancel()
    if (isHandedOver) return draft.remove()
    const { ticket } = uploadApi.value
    draft.set(hasText.value ? text.value : '', { ticket, uploaded: files.value, key })
  }
  /** What is on its way would join the files later, when nobody sees it. */
  const cancelUploads = () => uploadApi.value.uploading.forEach(uploadApi.value.cancelUpload)
  onScopeDispose(cancelUploads)
  const storeSoon = storeInTime([text, files, () => uploadApi.value.ticket], store)

  function clear() {
    cancelUploads()
    uploadApi.value = api().fetchUploadApi(edited)
    text.value = original.value
    error.value = ''
    key = undefined
    storeSoon.cancel()
    draft.remove()
  }

  /** The answer to a former attempt got lost, but the change is there. */
  function hasArrived() {
    if (!edited || key === undefined || sending.value) return false
    const words = plainText(text.value)
    return comments.value.some(
      one =>
        sameId(one.ID, edited.ID) && plainText(one.text) === words && one.attachements.length === files.value.length,
    )
  }
  function checkArrival() {
    if (!hasArrived()) return
    clear()
    sent()
  }
  watch(comments, checkArrival, { immediate: true })

  /** What the device remembers of a comment may be older than what its author has made of it elsewhere. */
  function takeFresh() {
    const fresh = edited && comments.value.find(one => sameId(one.ID, edited.ID))
    if (!fresh || fresh.text === original.value || sending.value) return
    const isTouched = isUnsaved()
    original.value = fresh.text
    if (isTouched) return
    text.value = fresh.text
    uploadApi.value = api().fetchUploadApi(fresh)
  }
  watch(comments, takeFresh)

  async function submit() {
    sending.value = true
    error.value = ''
    const written = text.value
    const newest = comments.value.reduce((highest, { ID }) => Math.max(highest, Number(ID) || 0), 0)
    // The same as at the first attempt, if that one got no answer.
    if (edited) key ??= makeid()
    const contentType = plain ? 'text/plain' : 'text/html'
    try {
      await uploadApi.value.removeDeleted()
      const { ticket } = uploadApi.value
      const request: CommentRequest = {
        text: written || (plain ? '' : emptyComment),
        contentType,
        threadID: thread()?.ID || null,
        ...(ticket && { ticket }),
        ...(reply && { reply }),
      }
      const asked = edited ? api().save(edited.ID, request, key!) : api().create(request)
      // The words lie on the device all the time, and in one place.
      isHandedOver = !edited
      store()
      const isThere = Boolean(await asked)
      const record: CommentRecord = {
        ID: edited?.ID ?? newest + 0.5,
        threadID: thread()?.ID ?? 0,
        createrID: user.get()?.ID ?? false,
        text: written,
        contentType,
        headline: '',
        attachementPoolID: '0',
        attachements: files.value,
        createTime: edited?.createTime ?? Date.now() / 1000,
        isReplyTo: reply,
        updateTime: edited?.updateTime,
      }
      clear()
      sent(isThere ? record : undefined)
    } catch (failure) {
      if (!isOffline(failure)) key = undefined
      // The server keeps files for a week only.
      if (failure instanceof FailedReply && failure.status === 410) uploadApi.value = api().fetchUploadApi(edited)
      error.value = reasonOf(failure)
    }
    sending.value = isHandedOver = false
    storeSoon()
  }

  async function comment() {
    if (sending.value || (!isFilled.value && uploadApi.value.uploadIsReady())) return
    if (uploadApi.value.uploadIsReady()) await submit()
    else await uploadApi.value.notReadyAlert(submit)
  }

  /** Files that are still on their way can't be kept on this device. */
  async function saveDraft(): Promise<boolean> {
    let isAgreed = uploadApi.value.uploadIsReady()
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
  onScopeDispose(() => isHandedOver && waitingChanges.leave(api().name))
  leaveGuard.arm({
    isUnsaved: () => isUnsaved() && !isHandedOver,
    words: () => leaveWords(!edited && !reply),
    saveDraft: edited || reply ? undefined : saveDraft,
    discard: clear,
  })

  return {
    text,
    uploadApi,
    sending,
    error,
    comment,
    clear,
    /** Whether it would be lost with this form. */
    isUnsaved: () => isUnsaved() && !isHandedOver,
  }
}
