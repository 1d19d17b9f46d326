import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import type { CommentPool, CommentRecord, CommentThread } from '@api/comments.ts'
import type { Id } from '@api/common.ts'
import { computed, ref, shallowRef, watch } from 'vue'
import { arrivalOf, commentRows, hiddenCount, isBy, isEcho, newAfter, threadOf, withSent } from './commentRows.ts'

interface ThreadSource {
  pool: () => CommentPool | undefined
  type: CommentThread['type']
  previousReadTime: () => number | false | undefined
  /** The comment to which an answer is being written. */
  answered: () => Id | undefined
  /** New comments have been seen. */
  read: (allRead: boolean) => void
}

/** What one reads of a thread: its rows with the oldest folded away, and which comments are new. */
export function useThread({ pool, type, previousReadTime, answered, read }: ThreadSource) {
  const thread = computed(() => threadOf(pool(), type))
  const stored = computed(() => Object.values(thread.value?.comments ?? {}))

  /** What the server has taken and the entry doesn't show yet. */
  const sent = shallowRef<CommentRecord>()
  /** Under which ID a comment was first shown: a menu that is open on it stays open when the server's record comes. */
  const firstIDs = new Map<Id, Id>()
  watch(stored, list => {
    const { value } = sent
    if (!value || withSent(list, value) !== list) return
    const arrival = isEcho(value) && arrivalOf(value, list)
    if (arrival) firstIDs.set(arrival.ID, value.ID)
    // Once it has come it must not come back when it is deleted.
    sent.value = undefined
  })
  const removed = ref<Id[]>([])
  const rows = computed(() =>
    commentRows(
      withSent(stored.value, sent.value).filter(one => !removed.value.some(id => sameId(id, one.ID))),
      answered(),
    ),
  )

  const showAll = ref(type === 'BOT')
  const hidden = ref<number>()
  watch(
    pool,
    () => {
      if (!thread.value) return
      const count = hiddenCount(rows.value, previousReadTime())
      // What is shown doesn't fold away while one reads.
      hidden.value = Math.min(hidden.value ?? count, count)
    },
    { immediate: true },
  )

  const seenUntil = ref(0)
  const newSince = computed(() => newAfter(stored.value, previousReadTime()))
  const isNew = (comment: CommentRecord) =>
    newSince.value !== undefined &&
    comment.createTime > Math.max(newSince.value, seenUntil.value) &&
    !isBy(comment, user.get()?.ID)

  return {
    thread,
    stored,
    rows,
    keyOf: ({ ID }: CommentRecord) => firstIDs.get(ID) ?? ID,
    sent,
    removed,
    showAll,
    folded: computed(() => (showAll.value ? 0 : (hidden.value ?? 0))),
    isNew,
    /** All up to this comment, or all there are, have been read. */
    removeHighlighting(comment?: CommentRecord) {
      const fresh = stored.value.filter(isNew)
      if (!fresh.length || (comment && !isNew(comment))) return
      seenUntil.value = comment?.createTime ?? Math.max(...fresh.map(one => one.createTime))
      read(!stored.value.some(isNew))
    },
  }
}
