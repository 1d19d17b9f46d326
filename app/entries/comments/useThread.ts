import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import type { CommentPool, CommentRecord, CommentThread } from '@api/entries/comments.ts'
import type { Id } from '@api/common.ts'
import { computed, ref, shallowRef, watch } from 'vue'
import {
  commentRows,
  hiddenCount,
  isBy,
  newAfter,
  notYetIn,
  threadOf,
  withSent,
  type WritingPlace,
} from './commentRows.ts'

interface ThreadSource {
  pool: () => CommentPool | undefined
  type: CommentThread['type']
  previousReadTime: () => number | false | undefined
  writing: () => WritingPlace | undefined
  /** New comments have been seen. */
  read: (allRead: boolean) => void
}

/** What one reads of a thread: its rows with the oldest folded away, and which comments are new. */
export function useThread({ pool, type, previousReadTime, writing, read }: ThreadSource) {
  const thread = computed(() => threadOf(pool(), type))
  const stored = computed(() => Object.values(thread.value?.comments ?? {}))

  /** What the server has taken and the entry doesn't show yet. Once it has come it must not come back when it is deleted. */
  const sent = shallowRef<CommentRecord[]>([])
  const showSent = (comment: CommentRecord) =>
    void (sent.value = notYetIn(stored.value, withSent(sent.value, [comment])))
  watch(stored, list => void (sent.value = notYetIn(list, sent.value)))
  const removed = ref<Id[]>([])
  const shown = computed(() =>
    withSent(stored.value, sent.value).filter(one => !removed.value.some(id => sameId(id, one.ID))),
  )
  const rows = computed(() => commentRows(shown.value, writing()))

  const showAll = ref(type === 'BOT')
  const hidden = ref<number>()
  watch(
    [pool, writing],
    () => {
      if (!thread.value) return
      const count = hiddenCount(rows.value, previousReadTime(), writing())
      // What is shown doesn't fold away while one reads.
      hidden.value = Math.min(hidden.value ?? count, count)
    },
    { immediate: true },
  )

  const seenUntil = ref(0)
  /** Decided when she comes: whatever is said while she is here is new. */
  const newSince = ref(0)
  watch([previousReadTime, () => Boolean(pool())], ([time]) => (newSince.value = newAfter(stored.value, time)), {
    immediate: true,
  })
  const isNew = (comment: CommentRecord) =>
    comment.createTime > Math.max(newSince.value, seenUntil.value) && !isBy(comment, user.get()?.ID)

  return {
    thread,
    stored,
    shown,
    rows,
    showSent,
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
