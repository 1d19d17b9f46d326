import { failureText, isOffline } from '@/core/requests/refusal.ts'
import { FailedReply } from '@/core/requests/reply.ts'
import { waitingChanges } from '@/core/waiting/waitingChanges.ts'
import { lang } from '@/i18n/lang.ts'
import type { CommentRecord, CommentThread } from '@api/entries/comments.ts'
import { computed, getCurrentScope, onScopeDispose, ref } from 'vue'
import { takeAlong } from '../uploads/sendKept.ts'
import { asSent, type CommentRequest } from './commentsApi.ts'
import { useCommentContent, type CommentPlace } from './useCommentContent.ts'

export interface CommentForm extends CommentPlace {
  thread: () => CommentThread | undefined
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

/**
 * Writing one comment.
 *
 * - Its words are in one place: in this form while she writes, and once they are sent among the changes that wait for the
 *   server's answer. Only a refusal brings them back.
 * - Its files go with it, and have a moment to arrive. Those that lack nothing but a connection wait for it on the device,
 *   together with the comment. Where others are missing, she says whether it goes without them.
 */
export function useCommentForm({ thread, plain = false, sent, ...place }: CommentForm) {
  const { api, shown, reply } = place
  const edited = shown()
  /** It arrives without this form. */
  const isOnItsWay = ref(false)
  /** It follows its photos. */
  const isWaiting = ref(false)
  const content = useCommentContent(place, isOnItsWay)
  const { text, uploadApi, error, isFilled, isUnsaved, clear } = content

  /** The files that go `along` aren't on the server yet. */
  async function send(along: File[]): Promise<CommentRecord | undefined> {
    const waiting = along.length ? await takeAlong(uploadApi.value, along) : undefined
    if (!waiting) await uploadApi.value.removeDeleted()
    const { ticket } = uploadApi.value
    const request: CommentRequest = {
      text: text.value || (plain ? '' : emptyComment),
      contentType: plain ? 'text/plain' : 'text/html',
      threadID: thread()?.ID || null,
      ...(edited && { commentID: edited.ID }),
      ...(ticket && { ticket }),
      ...(reply && { reply }),
    }
    const asked = api().send(request, uploadApi.value.uploaded.length + along.length, waiting)
    content.handOver(along)
    const answer = await asked
    return answer?.comment && asSent(request, answer.comment, edited, uploadApi.value.uploaded)
  }

  async function submit(along: File[]) {
    content.store()
    isOnItsWay.value = true
    error.value = ''
    try {
      const record = await send(along)
      clear()
      sent(record)
    } catch (failure) {
      // The server doesn't keep files for ever.
      if (failure instanceof FailedReply && failure.status === 410) uploadApi.value = api().fetchUploadApi(edited)
      void uploadApi.value.uploadAll(along.filter(file => !uploadApi.value.files().includes(file)))
      error.value = reasonOf(failure)
    }
    isOnItsWay.value = false
    content.store()
  }

  const form = getCurrentScope()
  async function comment() {
    if (isOnItsWay.value || isWaiting.value) return
    if (!uploadApi.value.uploadIsReady()) {
      isWaiting.value = true
      await uploadApi.value.settled(patience)
      isWaiting.value = false
      // She has left it meanwhile, or given it up.
      if (!form?.active || !isUnsaved()) return
    }
    const { uploading, heldUp, notReadyAlert } = uploadApi.value
    const along = heldUp()
    if (along.length < uploading.length) await notReadyAlert(() => submit(along))
    else if (along.length || isFilled()) await submit(along)
  }

  // Whoever leaves then hears elsewhere what becomes of it.
  onScopeDispose(() => isOnItsWay.value && waitingChanges.leave(api().name))

  const sending = computed(() => isOnItsWay.value || isWaiting.value)
  return { text, uploadApi, sending, error, comment, clear, isUnsaved }
}
