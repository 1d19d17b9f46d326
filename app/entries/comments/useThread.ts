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
  missingIn,
  threadOf,
  withSent,
  type WritingPosition,
} from './commentRows.ts'

interface ThreadSource {
  pool: () => CommentPool | undefined
  type: CommentThread['type']
  previousReadTime: () => number | false | undefined
  writing: () => WritingPosition | undefined
  /** Called when the user has seen new comments. */
  read: (allRead: boolean) => void
}

/** Returns the visible rows of a comment thread, with the oldest ones collapsed, and which comments are new. */
export function useThread({ pool, type, previousReadTime, writing, read }: ThreadSource) {
  const thread = computed(() => threadOf(pool(), type))
  const stored = computed(() => Object.values(thread.value?.comments ?? {}))

  /**
   * Comments that the user has sent, but that the loaded entry doesn't contain yet. Once it does, they are removed
   * here, so that they don't reappear after being deleted.
   */
  const sent = shallowRef<CommentRecord[]>([])
  const showSent = (comment: CommentRecord) =>
    void (sent.value = missingIn(stored.value, withSent(sent.value, [comment])))
  watch(stored, list => void (sent.value = missingIn(list, sent.value)))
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
      // Visible rows never collapse while the user reads.
      hidden.value = Math.min(hidden.value ?? count, count)
    },
    { immediate: true },
  )

  const seenUntil = ref(0)
  /** Later comments are marked as new. The time is set when the user opens the entry. */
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
    collapsedCount: computed(() => (showAll.value ? 0 : (hidden.value ?? 0))),
    isNew,
    /** Marks new comments as read: all of them, or only those up to `comment`. */
    removeHighlighting(comment?: CommentRecord) {
      const newComments = stored.value.filter(isNew)
      if (!newComments.length || (comment && !isNew(comment))) return
      seenUntil.value = comment?.createTime ?? Math.max(...newComments.map(one => one.createTime))
      read(!stored.value.some(isNew))
    },
  }
}
